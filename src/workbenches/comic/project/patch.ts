import { openDocument } from '@/canvas/model/openDocument';
import type { CanvasNodeData } from '@/canvas/model/records';
import { changeWorkbench, type NodeWorkKind } from '@/projects/nodeWork';
import type { SettledNode } from '@/projects/work/records';
import type { ComicProject } from '../records';
import { type ComicScope, patchFromScope } from './chapters';
import { comicNodeData, missingOriginality, readComic } from './comicProject';
import { withMarks } from './madeFrom';

/** Top-level fields of a comic with their new values. */
export type ComicPatch = Partial<ComicProject>;

/** A patch, or a function that makes one from the comic as it is now; its `undefined` changes nothing. */
export type ComicChange = ComicPatch | ((comic: ComicProject) => ComicPatch | undefined);

/** The node's fields that a change touches; nothing when it leaves the comic as it was. */
function patchedData(data: CanvasNodeData, change: ComicChange): Partial<CanvasNodeData> | undefined {
  const comic = readComic(data);
  const patch = typeof change === 'function' ? change(comic) : change;
  if (!patch) return undefined;
  const isSame = Object.entries(patch).every(([field, value]) =>
    Object.is(comic[field as keyof ComicProject], value),
  );
  return isSame ? undefined : comicNodeData(withMarks({ ...comic, ...patch }), data);
}

/** The comic as it is now. */
export const currentComic = (nodeId: string): ComicProject =>
  readComic(openDocument.node(nodeId)?.data as CanvasNodeData | undefined);

/**
 * Carries out a change by the user. Answers false when the comic is gone or read-only, and tells him so. Long work
 * lands its outcomes instead: see `comicWork`.
 */
export const patchComic = (nodeId: string, change: ComicChange): boolean =>
  changeWorkbench(nodeId, data => patchedData(data, change));

/** As `patchComic`, for one chapter or the short story: the change sees and touches only that scope. */
export const patchComicScope = (nodeId: string, scope: ComicScope, change: ComicChange): boolean =>
  patchComic(nodeId, comic => patchFromScope(comic, scope, change));

interface ComicWorkDescription<Outcome> extends Omit<NodeWorkKind<Outcome>, 'merge' | 'settle' | 'onLanded'> {
  /** The patch that an outcome makes. The comic is the present one, not the one that the work began with. */
  merge(comic: ComicProject, outcome: Outcome): ComicPatch | undefined;
  settle?(comic: ComicProject, node: SettledNode): ComicPatch | undefined;
}

/**
 * Describes work whose outcomes belong in a comic. Outcomes are plain data, which wait while the project is closed or
 * read-only. The entry registers the work; `startComicRun` starts it.
 */
export const comicWork = <Outcome>({
  merge,
  settle,
  ...kind
}: ComicWorkDescription<Outcome>): NodeWorkKind<Outcome> => ({
  ...kind,
  merge: (data, outcome) => patchedData(data, comic => merge(comic, outcome)),
  settle:
    settle &&
    ((data, node) => {
      if (data.nodeKind !== 'comic') return undefined;
      const patch = patchedData(data, comic => settle(comic, node));
      const origin = missingOriginality({ ...data, ...patch }, node.nodeId);
      return patch || origin ? { ...patch, ...origin } : undefined;
    }),
});
