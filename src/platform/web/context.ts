import { sendWindowEvent } from '@/common/windowEvents';
import { outboxProtectedHashes } from '../cloudMedia/syncDb';
import { readAccountId } from '../identity';
import { openWebMediaStore, type WebMediaStore } from './media/mediaStore';
import { createWebProjectFiles, type WebProjectFiles } from './projects/projectFiles';
import { batchMediaKeyLookups } from './storage/batchLookups';
import { type CosClient, createCosClient } from './storage/cosClient';
import { lookUpMediaKeys, type MediaKeyLookup, prepareMedium, reportMedium } from './storage/storageApi';
import { createUploadQueue, type UploadQueue } from './storage/uploadQueue';

/** The services that stand in for the disk in a browser. */
export interface WebMediaContext {
  store: WebMediaStore;
  cos: CosClient;
  queue: UploadQueue;
  projects: WebProjectFiles;
  fetchMediaKeys: MediaKeyLookup;
}

let opening: Promise<WebMediaContext> | undefined;

const owner = () => readAccountId() || undefined;

async function openContext(): Promise<WebMediaContext> {
  function onClosed() {
    queue.stop();
    opening = undefined;
  }
  const store = await openWebMediaStore(undefined, {
    protectedHashes: outboxProtectedHashes,
    onClosed,
  }).catch(cause => {
    throw new Error('网页版媒体缓存（IndexedDB）打开失败：可能处于无痕模式或浏览器禁用了站点存储', {
      cause,
    });
  });
  navigator.storage?.persist?.().catch(() => {});
  const cos = createCosClient({ account: owner });
  const queue = createUploadQueue({
    store,
    cos,
    prepare: prepareMedium,
    report: reportMedium,
    now: Date.now,
    owner,
    onQuotaExceeded: () => sendWindowEvent('tavrel:cloud-quota-exceeded'),
    onTerminalFailures: hashes => sendWindowEvent('tavrel:uploads-given-up', { hashes }),
  });
  queue.start();
  const projects = createWebProjectFiles({ store, cos, queue });
  return { store, cos, queue, projects, fetchMediaKeys: batchMediaKeyLookups(lookUpMediaKeys) };
}

/** Opened by its first user, for the life of the page. After a failure the next user tries again. */
export function getWebMediaContext(): Promise<WebMediaContext> {
  opening ??= openContext().catch(error => {
    opening = undefined;
    throw error;
  });
  return opening;
}

/** The signed-in account's uploads that are under way or will be tried within that time. */
export async function countDueUploads(withinMs: number): Promise<number> {
  return (await getWebMediaContext()).store.pendingCount(owner(), Date.now() + withinMs);
}
