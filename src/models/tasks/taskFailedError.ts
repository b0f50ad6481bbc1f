/** The upstream itself says that a task has failed. After any other failure the task may still run, and is paid for. */
export class TaskFailedError extends Error {
  override name = 'TaskFailedError';
}

/** Also finds it behind the words that a caller has put around it. Only then may a stored task be forgotten. */
export function hasTaskFailed(error: unknown): boolean {
  if (error instanceof TaskFailedError) return true;
  return error instanceof Error && error.cause !== undefined && hasTaskFailed(error.cause);
}
