import type { SandboxContext } from '../context';
import type { ClipWish } from '../media/clip';
import type { TalkingHeadWish } from '../media/talkingHead';
import { Refusal } from '../refusal';
import type { SandboxRequest } from '../router';
import { requireKey } from '../submissions';

/** A model never makes the same film twice. Its references have other addresses each time. */
const takesOf = (earlier: readonly { prompt: string }[], { prompt }: { prompt: string }) =>
  earlier.filter(wish => wish.prompt === prompt).length;

/** Starts a task that makes a clip, shaped as a medium that was sent. `body` is what the caller was charged for. */
export function startVideoTask(
  { tasks, media }: SandboxContext,
  request: SandboxRequest,
  body: unknown,
  wish: ClipWish,
  idPrefix?: string,
) {
  const index = takesOf(media.wishesOf('clip'), wish);
  const shapedAs = media.keepSent(wish.shapedAs);
  const url = media.add(request.origin, 'mp4', 'clip', { ...wish, shapedAs, index });
  return tasks.start(request.path, body, url, { idPrefix });
}

/** Starts a task that makes a film of somebody who speaks. */
export function startTalkingHead(
  { tasks, media }: SandboxContext,
  { origin, path }: SandboxRequest,
  body: unknown,
  wish: TalkingHeadWish,
) {
  const index = takesOf(media.wishesOf('talkingHead'), wish);
  return tasks.start(path, body, media.add(origin, 'mp4', 'talkingHead', { ...wish, index }));
}

/** The task that a caller with a key asks about. */
export function findTask(
  { tasks }: Pick<SandboxContext, 'tasks'>,
  request: SandboxRequest,
  id: string | null | undefined = request.params.id,
) {
  requireKey(request);
  const state = tasks.look(id ?? '');
  if (!state) throw new Refusal('id: the task is unknown', 404, 'task_not_found');
  return state;
}
