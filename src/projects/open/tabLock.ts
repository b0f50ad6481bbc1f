import { wait } from '@/common/async';

/** The named lock of the tab that may write a project. Whoever else writes projects looks whether it is held. */
export const projectLockName = (projectId: string): string => `tavrel-project:${projectId}`;

export interface ProjectTabLock {
  projectId: string;
  /** False when another tab has the project. */
  acquired: boolean;
  release(): void;
}

type Locks = Pick<LockManager, 'request'>;

/** Held by whoever works on a project that isn't open. It ends soon, so an opening tab waits for it. */
const workLockName = (projectId: string): string => `tavrel-project-work:${projectId}`;

/** A lock that has just been released takes a moment to be free. */
const handOverMs = 500;

/**
 * Runs work on a project that isn't open, while no tab can open it. Nothing when a tab has it, or works on it; with
 * `waits`, that work ends first.
 */
export async function borrowProjectLock<Result>(
  projectId: string,
  work: () => Promise<Result>,
  { waits = false } = {},
): Promise<Result | undefined> {
  const locks = globalThis.navigator?.locks;
  if (!locks) return work();
  const isFree = () =>
    locks.request(projectLockName(projectId), { ifAvailable: true }, lock => lock !== null);
  const patience = waits ? {} : { signal: AbortSignal.timeout(handOverMs) };
  let isGranted = false;
  try {
    return await locks.request(workLockName(projectId), patience, async () => {
      isGranted = true;
      // Asked twice, not waited for: a page that is busy drawing would hear that the time is over before the grant.
      return (await isFree()) || (await wait(handOverMs).then(isFree)) ? await work() : undefined;
    });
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
  const unguarded = { projectId, acquired: true, release() {} };
  if (!locks) return unguarded;
  const take = () =>
    new Promise<ProjectTabLock>((resolve, reject) => {
      const hold = (lock: Lock | null) => {
        if (!lock) return resolve({ projectId, acquired: false, release() {} });
        // The lock is held until this promise settles.
        return new Promise<void>(release => resolve({ projectId, acquired: true, release }));
      };
      locks.request(projectLockName(projectId), { ifAvailable: true }, hold).catch(reject);
    });
  try {
    return await locks.request(workLockName(projectId), take);
  } catch {
    return unguarded;
  }
}
