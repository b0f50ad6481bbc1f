import type { SandboxContext } from '../context';
import { type ClipWish, makeClip } from '../media/clip';
import { Refusal } from '../refusal';
import type { SandboxRequest } from '../router';
import { requireKey } from '../submissions';

const keptFilms = 50;

/** Starts a task that makes a clip. `body` is what the caller was charged for. */
export function startVideoTask(
  { tasks, media, site }: SandboxContext,
  request: SandboxRequest,
  body: unknown,
  wish: ClipWish,
  idPrefix?: string,
) {
  const task = tasks.start(request.path, body, media.add(request.origin, 'mp4', wish, makeClip), idPrefix);
  const { id, path, at, fault } = task;
  if (!fault) site.films = [...site.films, { id, path, at, wish }].slice(-keptFilms);
  return task;
}

/** Takes up the films of earlier starts, under the address of this one. */
export function resumeVideoTasks({ tasks, media, site }: SandboxContext, origin: string): void {
  for (const { wish, ...film } of site.films)
    tasks.resume({ ...film, wish: '', body: {}, url: media.add(origin, 'mp4', wish, makeClip) });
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
