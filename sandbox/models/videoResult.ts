import { type ClipWish, makeClip } from '../media/clip';
import type { SandboxRequest } from '../router';
import type { SandboxContext } from '../server';

/** Starts a task that makes a clip. `body` is what the caller was charged for. */
export function startVideoTask(
  { tasks, media }: SandboxContext,
  request: SandboxRequest,
  body: unknown,
  wish: ClipWish,
  idPrefix?: string,
) {
  return tasks.start(request.path, body, media.add(request.origin, 'mp4', wish, makeClip), idPrefix);
}
