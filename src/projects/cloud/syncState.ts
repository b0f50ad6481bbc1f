import type { ProjectListEntry } from '@/storage/projects/records';
import type { ProjectCloudLink, ProjectSyncStatus } from './records';

export type SyncState = 'synced' | 'dirty' | 'cloudNewer' | 'conflict';

export const mediaUploadFailed = 'MEDIA_UPLOAD_FAILED';

/** Name and cover are synced too, and changing them saves no canvas. */
export const changedAt = (entry: ProjectListEntry | undefined): number =>
  entry ? Math.max(entry.lastModified, entry.metaAt ?? 0) : 0;

/** Which side has changed since the last sync, by times and revisions alone. */
export function compareSyncState(
  link: ProjectCloudLink,
  localChangedAt: number,
  cloudRev: number,
): SyncState {
  const isLocalChanged = localChangedAt !== link.localSavedAtAtSync;
  if (cloudRev > link.rev) return isLocalChanged ? 'conflict' : 'cloudNewer';
  return isLocalChanged ? 'dirty' : 'synced';
}

/** The badge of a project that has nothing to push. */
export const settledStatus = ({ lastError }: ProjectCloudLink): ProjectSyncStatus =>
  lastError === mediaUploadFailed ? { status: 'failed', error: lastError } : { status: 'synced' };
