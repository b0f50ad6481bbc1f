/** The upstream itself says that a task has failed. After any other failure the task may still run, and is paid for. */
export class TaskFailedError extends Error {
  override name = 'TaskFailedError';
}

/** Whether the upstream itself has failed the task, whoever wrapped the error. Only then may a stored task go. */
export function hasTaskFailed(error: unknown): boolean {
  if (error instanceof TaskFailedError) return true;
  return error instanceof Error && error.cause !== undefined && hasTaskFailed(error.cause);
}
