/*
 * Builds one account's project sync from the platform, the storage modules and the dialogs, and
 * connects it to the events that should wake it. Progress reaches the interface through the
 * `useProjectSync` store. Everything is connected and the sync is in the store before `start`
 * runs, and the returned function undoes all of it.
 */
import { together } from '@/common/together';
import { toast } from '@/kit/dialogs/toast';
import { onTokenUpdated, ownerIdentity } from '@/platform/identity';
import { platformHost } from '@/platform/platformHost';
import { recoverIdentityOnce } from '@/platform/tokenRecoverer';
import { projectSyncMarks } from '@/storage/projects/syncMarks';
import { locateLocalMedia, toCloudRef } from '@/storage/sync/media/cloudRefs';
import { onMediaDownloaded, queueMediaDownload } from '@/storage/sync/media/downloadQueue';
import { installProjectCloudSync, useProjectSync } from '../cloudSync';
import { askConflictChoice } from '../saving/conflictChoice';
import { persistEmbeddedMedia } from '../services';
import { createCloudEncoder } from './body/encode';
import { projectCloudLinks } from './links';
import { editorHooks, localProjects } from './localProjects';
import { createProjectSync } from './projectSync';
import { createProjectStorageClient } from './storageClient';

/** Desktop edition, once the local data are the owner's. Answers how to stop. */
export function startProjectCloudSync(owner: string): () => void {
  const { cloudMedia } = platformHost;
  const requireOwner = ownerIdentity(owner);
  /** Resolving a medium queues its upload for whoever is signed in. */
  const toOwnCloudRef: typeof toCloudRef = async (url, options) => {
    // Has to come first: a throw here rejects the promise before `toCloudRef` can queue anything.
    requireOwner();
    return toCloudRef(url, options);
  };
  const sync = createProjectSync({
    owner,
    links: projectCloudLinks,
    transport: createProjectStorageClient(owner),
    encoder: createCloudEncoder({ toCloudRef: toOwnCloudRef, persistMedia: persistEmbeddedMedia }),
    local: localProjects,
    editor: editorHooks,
    media: {
      locate: locateLocalMedia,
      download: cloudMedia.download,
      background: queueMediaDownload,
      // A host without `requeue` makes this resolve to undefined, and callers still get a promise.
      requeue: async items => cloudMedia.requeue?.(items),
      pendingUploads: () => cloudMedia.pendingCount(owner),
      inCloud: cloudMedia.inCloud,
      uploadFailed: cloudMedia.uploadFailed,
    },
    marks: projectSyncMarks,
    toast,
    choose: askConflictChoice,
    recoverIdentity: recoverIdentityOnce,
    onStatuses: statuses => useProjectSync.setState({ statuses }),
  });
  // Kept in a constant because `removeEventListener` needs the very function that was added.
  // `NETWORK_ERROR` is also the code that the storage client gives when a request throws.
  const pushAfterOutage = () => sync.pushFailed('NETWORK_ERROR', 'TIMEOUT');
  window.addEventListener('online', pushAfterOutage);
  // The calls among these arguments connect at once, and what they return is the way to
  // disconnect. The bare functions run only on stopping; the last one empties the store, so no
  // status of this account stays on show.
  const stop = together(
    sync.stop,
    installProjectCloudSync(sync),
    onMediaDownloaded(sync.onMediaReady),
    onTokenUpdated(() => sync.pushFailed('INTROSPECT_REJECTED')),
    projectSyncMarks.resolveConflict.onRequest(sync.resolveDeferred),
    () => window.removeEventListener('online', pushAfterOutage),
    () => useProjectSync.setState({ sync: undefined, statuses: new Map() }),
  );
  useProjectSync.setState({ sync });
  // Not awaited: the caller gets `stop` at once and can use it while the start is still going on.
  void sync.start();
  return stop;
}
