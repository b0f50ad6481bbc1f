/** A lock that has just been released takes a moment to be free. */
const handOverMs = 500;

const prefix = 'tavrel-job:node:';

export type WorkLocks = Pick<LockManager, 'request' | 'query'>;

/** The lock that a piece of work holds for its whole course: what is locked is running. */
export const lockOf = (projectId: string, nodeId: string, kind: string, part = ''): string =>
  prefix + JSON.stringify([projectId, nodeId, kind, part]);

/** The work that a lock stands for; nothing for other locks. */
export function workOfLock(lock: string) {
  if (!lock.startsWith(prefix)) return undefined;
  const [projectId, nodeId, kind, part] = JSON.parse(lock.slice(prefix.length)) as string[];
  return { projectId, nodeId, kind, part } as Record<'projectId' | 'nodeId' | 'kind' | 'part', string>;
}

/**
 * Runs a job unless another window is at it: then this one only waits for its end, since what is ordered twice is paid
 * twice. A lock ends with its window, however that ends.
 */
export async function runSolely(
  locks: WorkLocks | undefined,
  lock: string,
  job: () => Promise<void>,
): Promise<void> {
  if (!locks) return job();
  let isOurs = false;
  const run = (granted: Lock | null) => {
    isOurs = granted !== null;
    return isOurs ? job() : undefined;
  };
  // Asked without a time-out, which a page that is busy would miss although the lock is free.
  await locks.request(lock, { ifAvailable: true }, run);
  if (isOurs) return;
  try {
    await locks.request(lock, { signal: AbortSignal.timeout(handOverMs) }, run);
  } catch (error) {
    if (isOurs) throw error;
    await untilFree(locks, lock);
  }
}

/** Several may hold it together: only whoever asks for it alone waits for all of them. */
export const untilFree = (locks: WorkLocks, lock: string): Promise<void> =>
  locks.request(lock, { mode: 'exclusive' }, async () => {});

/** The names of the locks that any window holds. */
export async function heldLocks(locks: WorkLocks | undefined): Promise<string[]> {
  const { held = [] } = (await locks?.query()) ?? {};
  return held.flatMap(({ name }) => name ?? []);
}
