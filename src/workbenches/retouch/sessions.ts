import { registerNodeCache } from '@/canvas/model/nodeCaches';
import { openDocument } from '@/canvas/model/openDocument';
import { drafts } from '@/kit/drafts';
import { currentProject } from '@/projects/open/openProject';
import type { Shot } from './records';
import type { KeptScene } from './scene/openScene';

/** What the user has done to a photo and not sent yet. It waits until the page closes or another project opens, and what he has written longer. */
export interface RetouchSession {
  /** The picture that the marks belong to. */
  imageUrl: string;
  scene?: KeptScene;
  shot?: Shot;
  prompt: string;
  /** What a text model has replaced. */
  promptBefore?: string;
  referenceImages: string[];
}

type Written = Pick<RetouchSession, 'imageUrl' | 'prompt' | 'referenceImages'>;

const draftOf = (nodeId: string) => `retouch/${currentProject()?.id}/${nodeId}`;

/** Each holds its photo's pictures in memory. Those on which the user has worked don't count: nothing else has his marks. */
const mostKept = 5;
const sessions = new Map<string, RetouchSession>();

/** There is more on the canvas than its photo. */
const isWorkedOn = ({ scene, shot }: RetouchSession) =>
  shot !== undefined || (scene !== undefined && JSON.parse(scene.objects).length > 1);

function forget(nodeId: string): void {
  sessions.get(nodeId)?.scene?.pool.release();
  sessions.delete(nodeId);
}

registerNodeCache({
  mediaCache: true,
  clear: nodeIds => nodeIds.forEach(forget),
  clearAll: () => [...sessions.keys()].forEach(forget),
});

/** What was left of the last visit, unless the node shows another picture by now. */
export function takeSession(nodeId: string, imageUrl: string): RetouchSession {
  const kept = sessions.get(nodeId);
  // A new result shows by its provider's link until it is a file.
  const link = openDocument.node(nodeId)?.data.sourceUrl;
  const isShown = (address?: string) => address === imageUrl || (address !== undefined && address === link);
  if (kept && isShown(kept.imageUrl)) return { ...kept, imageUrl };
  forget(nodeId);
  const draft = drafts.read<Partial<Written>>(draftOf(nodeId), {});
  return { prompt: '', referenceImages: [], ...(isShown(draft.imageUrl) && draft), imageUrl };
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
  sessions.delete(nodeId);
  sessions.set(nodeId, session);
  const untouched = [...sessions].filter(([, kept]) => !isWorkedOn(kept)).map(([id]) => id);
  untouched.slice(0, -mostKept).forEach(forget);
  if (!openDocument.node(nodeId)) forget(nodeId);
}
