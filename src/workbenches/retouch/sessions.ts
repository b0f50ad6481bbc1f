import { registerNodeCache } from '@/canvas/model/nodeCaches';
import { openDocument } from '@/canvas/model/openDocument';
import { drafts } from '@/kit/drafts';
import { currentProject } from '@/projects/open/openProject';
import type { Shot } from './records';
import type { KeptScene } from './scene/openScene';

/** What the user has done to a photo and not sent yet. It waits until the page closes, and what he has written longer. */
export interface RetouchSession {
  /** The picture that the marks belong to. */
  imageUrl: string;
  scene?: KeptScene;
  shot?: Shot;
  prompt: string;
  referenceImages: string[];
}

type Written = Pick<RetouchSession, 'imageUrl' | 'prompt' | 'referenceImages'>;

const draftOf = (nodeId: string) => `retouch/${currentProject()?.id}/${nodeId}`;

const sessions = new Map<string, RetouchSession>();

function forget(nodeId: string): void {
  sessions.get(nodeId)?.scene?.pool.release();
  sessions.delete(nodeId);
}

registerNodeCache({
  clear: nodeIds => nodeIds.forEach(forget),
  clearAll: () => [...sessions.keys()].forEach(forget),
});

/** What was left of the last visit, unless the node shows another picture by now. */
export function takeSession(nodeId: string, imageUrl: string): RetouchSession {
  const kept = sessions.get(nodeId);
  if (kept?.imageUrl === imageUrl) return kept;
  forget(nodeId);
  const draft = drafts.read<Partial<Written>>(draftOf(nodeId), {});
  return { prompt: '', referenceImages: [], ...(draft.imageUrl === imageUrl && draft), imageUrl };
}

/** It was sent, and the run can be taken up again. */
export const forgetWritten = (nodeId: string): void => drafts.remove(draftOf(nodeId));

export function keepWritten(nodeId: string, { imageUrl, prompt, referenceImages }: Written): void {
  if (prompt || referenceImages.length > 0)
    drafts.write(draftOf(nodeId), { imageUrl, prompt, referenceImages } satisfies Written);
  else forgetWritten(nodeId);
}

/** A panel that closes because its node has gone leaves nothing. */
export function keepSession(nodeId: string, session: RetouchSession): void {
  sessions.set(nodeId, session);
  if (!openDocument.node(nodeId)) forget(nodeId);
}
