import { createStore, useStore } from 'zustand';
import {
  type NodeWorkKind,
  type NodeWorkTools,
  type RunningNodeWork,
  startNodeWork,
} from '@/projects/nodeWork';
import { currentProject } from '@/projects/open/openProject';

/** Something that is being made for a comic, whoever has asked for it. */
export interface ComicRun {
  startedAt: number;
  progress?: { done: number; total: number; label?: string };
  stop(): void;
  /** Never fails. */
  ended: Promise<void>;
}

export interface ComicRunTools<Outcome> extends NodeWorkTools<Outcome> {
  /** The label says what is being done, where that changes. */
  showProgress(done: number, total: number, label?: string): void;
}

/**
 * All runs of this window, by project, node and part. They outlive the workbench, so that one that is opened again finds
 * them and nothing is ordered twice.
 */
const runs = createStore<Readonly<Record<string, ComicRun>>>(() => ({}));

/** What a run makes. Nobody starts a part that is being made already. */
export const comicParts = {
  plan: (scope: string) => `plan:${scope}`,
  rewrite: (scope: string) => `rewrite:${scope}`,
  page: (pageId: string) => `page:${pageId}`,
  sheet: (assetId: string) => `sheet:${assetId}`,
  voice: (pageId: string) => `voice:${pageId}`,
  cover: 'cover',
  voices: 'voices',
  watermark: 'watermark',
  exports: 'exports',
  exportedPage: (pageId: string) => `export:${pageId}`,
};

// Copies of a project share their node ids.
const keyOf = (nodeId: string, part: string, projectId = currentProject()?.id ?? '') =>
  `${projectId}/${nodeId}/${part}`;

const change = (key: string, update: (run: ComicRun) => ComicRun) =>
  runs.setState(state => (state[key] ? { ...state, [key]: update(state[key]) } : state));

/** The run of this part, if there is one. */
export const findComicRun = (nodeId: string, part: string): ComicRun | undefined =>
  runs.getState()[keyOf(nodeId, part)];

/** As `findComicRun`, for a component: it is drawn anew when the run begins, gets on or ends. */
export const useComicRun = (nodeId: string, part: string): ComicRun | undefined =>
  useStore(runs, state => state[keyOf(nodeId, part)]);

/** Whether any part of this kind is being made: `useIsComicBusy(nodeId, 'sheet:')`. */
export const useIsComicBusy = (nodeId: string, partStart: string): boolean =>
  useStore(runs, state => {
    const start = keyOf(nodeId, partStart);
    return Object.keys(state).some(key => key.startsWith(start));
  });

/**
 * Starts work on one part of a comic, of the open project unless another is named, and answers it. Nothing when that part is being made already:
 * whoever wants to wait for it asks `findComicRun`.
 */
export function startComicRun<Outcome>(
  kind: NodeWorkKind<Outcome>,
  place: { nodeId: string; part: string; projectId?: string },
  run: (tools: ComicRunTools<Outcome>) => Promise<unknown>,
): ComicRun | undefined {
  const key = keyOf(place.nodeId, place.part, place.projectId);
  if (runs.getState()[key]) return undefined;
  const work: RunningNodeWork = startNodeWork(kind, place, tools =>
    run({
      ...tools,
      showProgress: (done, total, label) =>
        change(key, now => ({ ...now, progress: { done, total, label } })),
    }),
  );
  const started: ComicRun = { startedAt: Date.now(), stop: work.stop, ended: work.ended };
  runs.setState(state => ({ ...state, [key]: started }));
  void work.ended.then(() => runs.setState(({ [key]: _ended, ...others }) => others, true));
  return started;
}
