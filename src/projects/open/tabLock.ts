/** The named lock of the tab that may write a project. Whoever else writes projects looks whether it is held. */
export const projectLockName = (projectId: string): string => `tavrel-project:${projectId}`;

export interface ProjectTabLock {
  projectId: string;
  /** False when another tab has the project. */
  acquired: boolean;
  release(): void;
}

type Locks = Pick<LockManager, 'request'>;

/** Answers `current` when it is this project's lock already. Where the page has no locks, each project is its own. */
export async function acquireProjectTabLock(
  projectId: string,
  current: ProjectTabLock | null,
  { locks = globalThis.navigator?.locks as Locks | undefined } = {},
): Promise<ProjectTabLock> {
  if (current?.projectId === projectId && current.acquired) return current;
  if (!locks) return { projectId, acquired: true, release() {} };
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
