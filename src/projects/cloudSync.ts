import { create } from 'zustand';
import type { ProjectSync } from './cloud/projectSync';
import type { ProjectSyncStatus } from './cloud/records';
import { useOpenProject } from './open/openProject';

/** The desktop's project cloud sync, as the rest of the studio knows it. */
export interface ProjectCloudSync {
  /** Whether the sync is writing the project now, so that a save would come between. */
  isBusy(projectId: string): boolean;
  /** Runs the work while the sync leaves the project alone. */
  hold<Result>(projectId: string, work: () => Promise<Result>): Promise<Result>;
  /** Looks whether the cloud has a newer version, and fetches it if this page holds the project's lock. */
  beforeOpen(projectId: string, holdsLock: boolean): Promise<void>;
  /** Notes a save; the push follows when no more saves come. */
  onLocalSaved(projectId: string): void;
  /** Pushes what waits at once; settles when that is done or the time is over. */
  flush(timeoutMs: number): Promise<void>;
  /** The project and its cloud copy go their own ways. */
  unlink(projectId: string): Promise<void>;
}

const noSync: ProjectCloudSync = {
  isBusy: () => false,
  hold: (_, work) => work(),
  beforeOpen: async () => {},
  onLocalSaved: () => {},
  flush: async () => {},
  unlink: async projectId => (await import('./cloud/links')).projectCloudLinks.remove(projectId),
};

/** The running sync. While there is none, projects stay on this device. */
export const projectCloudSync: ProjectCloudSync = { ...noSync };

/** Answers how to take the sync out again. */
export function installProjectCloudSync(sync: ProjectCloudSync): () => void {
  const { isBusy, hold, beforeOpen, onLocalSaved, flush, unlink } = sync;
  Object.assign(projectCloudSync, { isBusy, hold, beforeOpen, onLocalSaved, flush, unlink });
  return () => void Object.assign(projectCloudSync, noSync);
}

/** The open project must not be saved now: the sync is writing it, or has written a newer version than the canvas shows. */
export const isSaveHeld = (projectId: string): boolean =>
  projectCloudSync.isBusy(projectId) || useOpenProject.getState().isOutdated;

interface ProjectSyncState {
  sync: ProjectSync | undefined;
  /** The statuses of the linked projects. */
  statuses: ReadonlyMap<string, ProjectSyncStatus>;
}

/** The running sync as the screens see it. */
export const useProjectSync = create<ProjectSyncState>()(() => ({ sync: undefined, statuses: new Map() }));
