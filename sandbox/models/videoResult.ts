import type { SandboxContext } from '../context';
import type { ClipWish } from '../media/clip';
import { Refusal } from '../refusal';
import type { SandboxRequest } from '../router';
import { requireKey } from '../submissions';

/** Starts a task that makes a clip. `body` is what the caller was charged for. */
export function startVideoTask(
  { tasks, media }: SandboxContext,
  request: SandboxRequest,
  body: unknown,
  wish: ClipWish,
  idPrefix?: string,
) {
  return tasks.start(request.path, body, media.add(request.origin, 'mp4', 'clip', wish), { idPrefix });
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
