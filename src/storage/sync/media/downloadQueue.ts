import { errorCode } from '@/common/errors';
import { createListeners } from '@/common/listeners';
import { createLog } from '@/common/log';
import { sendWindowEvent } from '@/common/windowEvents';
import { platformHost } from '@/platform/platformHost';
import { notifyLibraryChanged } from '../../events';

const log = createLog('cloudSync');

/** A record mostly arrives before its medium, which the other device is still uploading. */
const retryAfterMs = [3000, 6000, 15_000, 60_000, 300_000];

/** Fetches media in the background, one at a time. */
export function createDownloadQueue(download: (hash: string) => Promise<boolean>) {
  const listeners = createListeners<[hash: string]>();
  const newRun = () => ({
    waiting: [] as string[],
    /** Waiting, under way or due for another try; each with the number of its failures. */
    pending: new Map<string, number>(),
    notInCloud: new Set<string>(),
    isDraining: false,
  });
  /** Replaced when the account changes; whatever still holds the old one ends by itself. */
  let run = newRun();

  function tryLater(own: typeof run, hash: string) {
    const failures = own.pending.get(hash) ?? 0;
    const delay = retryAfterMs[failures];
    if (delay === undefined) return void own.pending.delete(hash);
    own.pending.set(hash, failures + 1);
    setTimeout(() => {
      own.waiting.push(hash);
      if (own === run) void drainMediaDownloads();
    }, delay);
  }

  async function fetchOne(own: typeof run, hash: string): Promise<boolean> {
    try {
      const isNew = await download(hash);
      own.pending.delete(hash);
      own.notInCloud.delete(hash);
      return isNew;
    } catch (error) {
      log.warn('媒体下载失败', hash.slice(0, 12), error);
      if (errorCode(error) === 'MEDIA_NOT_IN_CLOUD' && !own.notInCloud.has(hash)) {
        own.notInCloud.add(hash);
        sendWindowEvent('asset-changed', { hash });
      }
      tryLater(own, hash);
      return false;
    }
  }

  async function drainMediaDownloads(): Promise<void> {
    const own = run;
    if (own.isDraining) return;
    own.isDraining = true;
    let hasFetched = false;
    try {
      for (let hash = own.waiting.shift(); hash && own === run; hash = own.waiting.shift()) {
        if (!(await fetchOne(own, hash))) continue;
        hasFetched = true;
        listeners.call(hash);
        sendWindowEvent('asset-changed', { hash });
      }
    } finally {
      own.isDraining = false;
      if (hasFetched) notifyLibraryChanged();
    }
  }

  return {
    drainMediaDownloads,
    queueMediaDownload(hash: string): void {
      if (run.pending.has(hash)) return;
      run.pending.set(hash, 0);
      run.waiting.push(hash);
      void drainMediaDownloads();
    },
    /** Hears of media that have come to this device. Answers how to stop. */
    onMediaDownloaded: listeners.add,
    /** Whether the cloud lacked the medium when it was last asked for. */
    isMissingFromCloud: (hash: string) => run.notInCloud.has(hash),
    /** For the end of an account's sync. */
    dropMediaDownloads(): void {
      run = newRun();
    },
  };
}

export const { queueMediaDownload, onMediaDownloaded, isMissingFromCloud, dropMediaDownloads } =
  createDownloadQueue(hash => platformHost.cloudMedia.download(hash));
