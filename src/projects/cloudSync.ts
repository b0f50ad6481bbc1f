/** What the rest of the studio asks of the desktop's project cloud sync. */
export interface ProjectCloudSync {
  /** It is writing the project now, so that a save would come between. */
  isBusy(projectId: string): boolean;
  /** Runs the work while the sync leaves the project alone. */
  hold<Result>(projectId: string, work: () => Promise<Result>): Promise<Result>;
  /** Looks whether the cloud has a newer version, and fetches it. */
  beforeOpen(projectId: string): Promise<void>;
  /** Its push follows when the saves have ended. */
  onLocalSaved(projectId: string): void;
  /** Pushes what waits at once; settles when that is done or the time is over. */
  flush(timeoutMs: number): Promise<void>;
}

const noSync: ProjectCloudSync = {
  isBusy: () => false,
  hold: (_, work) => work(),
  beforeOpen: async () => {},
  onLocalSaved: () => {},
  flush: async () => {},
};

/** The running sync. While there is none, projects stay on this device. */
export const projectCloudSync: ProjectCloudSync = { ...noSync };

/** Answers how to take the sync out again. */
export function installProjectCloudSync(sync: ProjectCloudSync): () => void {
  Object.assign(projectCloudSync, sync);
  return () => void Object.assign(projectCloudSync, noSync);
}
