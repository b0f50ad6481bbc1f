import { z } from 'zod';
import { canonicalJson } from '@/common/canonicalJson';
import type { EditorCut } from './editorCuts';

const record = z.record(z.string(), z.unknown());
const named = z.looseObject({ id: z.string().min(1) });
const cutDocument = z.object({
  version: z.literal(1),
  project: z.looseObject({ metadata: record }),
  media: z.array(named),
  stickers: z.array(named),
});

const byId = (a: { id: string }, b: { id: string }) => (a.id < b.id ? -1 : 1);

/**
 * A cut as one text. What belongs to the project, or changes by merely looking at the cut, stays out: equal texts mean
 * equal cuts.
 */
export function encodeCut({ project, media, stickers }: EditorCut): string {
  const { id: _id, timelineViewState: _view, metadata, ...timeline } = project;
  const { id: _own, name: _name, updatedAt: _time, ...facts } = metadata as Record<string, unknown>;
  const document: z.infer<typeof cutDocument> = {
    version: 1,
    project: { ...timeline, metadata: facts },
    media: media.toSorted(byId),
    stickers: stickers.toSorted(byId),
  };
  return canonicalJson(document);
}

/** A document that a later version has written. */
export class NewerCutError extends Error {}

/** Fails for a text that holds no cut. */
export function decodeCut(text: string): EditorCut {
  const document = JSON.parse(text);
  if (document?.version > 1) throw new NewerCutError('剪辑由较新版本的 Tavrel 保存');
  return cutDocument.parse(document);
}

/** The editor stores an empty cut as soon as it has been opened. In a project that has a cut, somebody has emptied it. */
export const isBlankCut = ({ project, media }: EditorCut) =>
  media.length === 0 && !JSON.stringify(project).includes('"elements":[{');
