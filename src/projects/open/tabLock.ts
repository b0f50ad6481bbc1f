/** The named lock of the tab that may write a project. Whoever else writes projects looks whether it is held. */
export const projectLockName = (projectId: string): string => `tavrel-project:${projectId}`;

export interface ProjectTabLock {
  projectId: string;
  /** False when another tab has the project. */
  acquired: boolean;
  release(): void;
}

type Locks = Pick<LockManager, 'request'>;

/** The work for which this page has borrowed locks. */
const borrowed = new Map<string, Promise<unknown>>();
/** A lock that has just been released takes a moment to be free. */
const handOverMs = 500;

/** Runs work on a project that isn't open, while no tab can open it for writing. Nothing when a tab has it. */
export async function borrowProjectLock<Result>(
  projectId: string,
  work: () => Promise<Result>,
): Promise<Result | undefined> {
  const locks = globalThis.navigator?.locks;
  if (!locks) return work();
  let isGranted = false;
  const request = locks.request(
    projectLockName(projectId),
    { signal: AbortSignal.timeout(handOverMs) },
    () => {
      isGranted = true;
      return work();
    },
  );
  const ended = Promise.allSettled([borrowed.get(projectId), request]).then(() => {
    if (borrowed.get(projectId) === ended) borrowed.delete(projectId);
  });
  borrowed.set(projectId, ended);
  try {
    return await request;
  } catch (error) {
    if (isGranted) throw error;
    return undefined;
  }
}

/** Answers `current` when it is this project's lock already. Where the page has no locks, each project is its own. */
export async function acquireProjectTabLock(
  projectId: string,
  current: ProjectTabLock | null,
  { locks = globalThis.navigator?.locks as Locks | undefined } = {},
): Promise<ProjectTabLock> {
  if (current?.projectId === projectId && current.acquired) return current;
  if (!locks) return { projectId, acquired: true, release() {} };
  // This page's own work is waited for: it is no other tab.
  while (borrowed.has(projectId)) await borrowed.get(projectId);
  return new Promise(resolve => {
    const hold = (lock: Lock | null) => {
      if (!lock) return resolve({ projectId, acquired: false, release() {} });
      // The lock is held until this promise settles.
      return new Promise<void>(release => resolve({ projectId, acquired: true, release }));
    };
    const takeForGranted = () => resolve({ projectId, acquired: true, release() {} });
    try {
      locks.request(projectLockName(projectId), { ifAvailable: true }, hold).catch(takeForGranted);
    } catch {
      takeForGranted();
    }
  });
}
