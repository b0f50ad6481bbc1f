const lockName = (name: string) => `tavrel-job:${name}`;

/**
 * Holds a named lock for the whole course of a job, in all windows of this device; a second one waits until the first
 * has ended. What is locked is running, and a lock ends with its window, however that ends. Several may share one.
 */
export async function withJobLock<Result>(
  name: string,
  job: () => Promise<Result>,
  mode: LockMode = 'exclusive',
): Promise<Result> {
  return navigator.locks.request(lockName(name), { mode }, job);
}

/** Does the job only if nobody holds the lock, in any window. */
export async function unlessLocked(name: string, job: () => Promise<void>): Promise<void> {
  await navigator.locks.request(lockName(name), { ifAvailable: true }, async lock => {
    if (lock) await job();
  });
}

/** How many jobs hold the lock now, in all windows. */
export async function countLocked(name: string): Promise<number> {
  const { held = [] } = await navigator.locks.query();
  return held.filter(lock => lock.name === lockName(name)).length;
}

/** Shares a job's lock, for as long as it takes. Answers how to let it go. */
export const holdJobLock = (name: string): (() => void) => holdLock(lockName(name));

/** Holds a lock by its whole name, for as long as it takes. Answers how to let it go. */
export function holdLock(name: string): () => void {
  let letGo = () => {};
  const end = new Promise<void>(resolve => {
    letGo = resolve;
  });
  void globalThis.navigator?.locks?.request(name, { mode: 'shared' }, () => end);
  return letGo;
}
