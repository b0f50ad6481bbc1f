/**
 * Holds a named lock for the whole course of a job, in all windows of this device; a second one waits until the first
 * has ended. What is locked is running, and a lock ends with its window, however that ends.
 */
export async function withJobLock<Result>(name: string, job: () => Promise<Result>): Promise<Result> {
  return navigator.locks.request(`tavrel-job:${name}`, job);
}
