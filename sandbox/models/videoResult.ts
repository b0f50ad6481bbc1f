import type { SandboxContext } from '../context';
import type { ClipWish } from '../media/clip';
import type { TalkingHeadWish } from '../media/talkingHead';
import { Refusal } from '../refusal';
import { fingerprint, type SandboxRequest } from '../router';
import { requireKey } from '../submissions';

/** Starts a task that makes a clip. `body` is what the caller was charged for. */
export function startVideoTask(
  { tasks, media }: SandboxContext,
  request: SandboxRequest,
  body: unknown,
  wish: ClipWish,
  idPrefix?: string,
) {
  // A model never makes the same film twice.
  const take = { ...wish, index: tasks.countOf(fingerprint(body)) };
  return tasks.start(request.path, body, media.add(request.origin, 'mp4', 'clip', take), { idPrefix });
}

/** The same for somebody who speaks. */
export function startTalkingHead(
  { tasks, media }: SandboxContext,
  { origin, path }: SandboxRequest,
  body: unknown,
  wish: TalkingHeadWish,
) {
  const take = { ...wish, index: tasks.countOf(fingerprint(body)) };
  return tasks.start(path, body, media.add(origin, 'mp4', 'talkingHead', take));
}

/** The task that a caller with a key asks about. */
export function findTask(
  { tasks }: SandboxContext,
  request: SandboxRequest,
  id: string | null | undefined = request.params.id,
) {
  requireKey(request);
  const state = tasks.look(id ?? '');
  if (!state) throw new Refusal('id: the task is unknown', 404, 'task_not_found');
  return state;
}
