import type { ProjectListEntry } from '@/storage/projects/records';
import type { ProjectCloudLink, ProjectSyncStatus } from './records';

export type SyncState = 'synced' | 'dirty' | 'cloudNewer' | 'conflict';

export const mediaUploadFailed = 'MEDIA_UPLOAD_FAILED';

/** Name and cover are synced too, and changing them saves no canvas. */
export const changedAt = (entry: ProjectListEntry | undefined): number =>
  entry ? Math.max(entry.lastModified, entry.metaAt ?? 0) : 0;

/**
 * The browser writes the list of projects late. When it is killed soon after a save, only the link still knows of that.
 */
export const savedAtOf = (entry: ProjectListEntry | undefined, { savedAt = 0 }: ProjectCloudLink): number =>
  Math.max(changedAt(entry), savedAt);

/** Which side has changed since the last sync, by times and revisions alone. */
export function compareSyncState(
  link: ProjectCloudLink,
  entry: ProjectListEntry | undefined,
  cloudRev: number,
): SyncState {
  const isLocalChanged = savedAtOf(entry, link) !== link.localSavedAtAtSync;
  if (cloudRev > link.rev) return isLocalChanged ? 'conflict' : 'cloudNewer';
  return isLocalChanged ? 'dirty' : 'synced';
}

/** The badge of a project that has nothing to push. */
export const settledStatus = ({ lastError }: ProjectCloudLink): ProjectSyncStatus =>
  lastError === mediaUploadFailed ? { status: 'failed', error: lastError } : { status: 'synced' };
