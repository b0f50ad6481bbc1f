/**
 * Task ids as projects store them: the adapter's scope, ":" and the upstream id. An answer that carried the finished
 * video already is "url:" and its address; it is never polled.
 */
const finishedPrefix = 'url:';

/** An id that has the scope already, or a finished address, stays as it is. */
export function scopeTaskId(scope: string, taskId: string): string {
  return taskId.startsWith(finishedPrefix) || taskId.startsWith(`${scope}:`) ? taskId : `${scope}:${taskId}`;
}

/** The upstream id: without everything up to and including the first ":". */
export function stripTaskScope(taskId: string): string {
  return taskId.slice(taskId.indexOf(':') + 1);
}

/** The upstream id of a task that one of these scopes made; an id without its scope stays as it is. */
export function upstreamIdOf(taskId: string, scopes: readonly string[]): string {
  return scopes.some(scope => taskId.startsWith(`${scope}:`)) ? stripTaskScope(taskId) : taskId;
}

/** The text before the first ":"; an id without one is its own scope. */
export function taskScopeOf(taskId: string): string {
  return taskId.split(':', 1)[0] ?? '';
}

export function finishedTaskId(url: string): string {
  return finishedPrefix + url;
}

/** The address in the id of a submission that answered with the finished media. */
export function finishedUrlOf(taskId: string): string | undefined {
  return taskId.startsWith(finishedPrefix) ? taskId.slice(finishedPrefix.length) : undefined;
}
