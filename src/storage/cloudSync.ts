import { createListeners } from '@/common/listeners';
import { readAccountId } from '@/platform/identity';

/** The collections that the record sync keeps in step with the account's cloud, in the order in which it takes them. */
export const syncedStores = [
  'libraryFolders',
  'library',
  'prompts',
  'voiceRoles',
  'voices',
  'voiceFavorites',
] as const;

export type SyncedStore = (typeof syncedStores)[number];

/** What the page asks of a running record sync. */
export interface CloudSyncEngine {
  /** Records a change that the user made. */
  markDirty(store: SyncedStore, localId: string, op: 'put' | 'delete'): void;
  /** How many changes the cloud doesn't have yet. */
  pendingCount(): Promise<number>;
  /** Sends them. Without `retry` it is tried once. */
  flush(options?: { retry?: boolean }): Promise<void>;
  stop(): Promise<void>;
  /** Why the cloud refused a record for good. */
  failedReason(store: SyncedStore, id: string): string | undefined;
}

const noEngine: CloudSyncEngine = {
  markDirty() {},
  pendingCount: async () => 0,
  async flush() {},
  async stop() {},
  failedReason: () => undefined,
};

export interface CloudSync extends CloudSyncEngine {
  /** Hears of stores into which changes from the cloud were written. Outlives engines. */
  onApplied(callback: (store: SyncedStore) => void): () => void;
  notifyApplied(store: SyncedStore): void;
  /** Answers how to take the engine out again. */
  install(engine: CloudSyncEngine): () => void;
}

type Mark = Parameters<CloudSyncEngine['markDirty']>;

/**
 * The road to the running record sync. Its next start finds what was changed while none runs, but not what was deleted:
 * that is told to it then, if it runs for the same account.
 */
function createCloudSyncService(): CloudSync {
  let engine = noEngine;
  let deletions: { mark: Mark; accountId: string }[] = [];
  const applied = createListeners<[store: SyncedStore]>();
  return {
    markDirty(...mark) {
      const [store, localId, op] = mark;
      deletions = deletions.filter(({ mark: [other, id] }) => other !== store || id !== localId);
      if (engine === noEngine && op === 'delete') deletions.push({ mark, accountId: readAccountId() });
      engine.markDirty(...mark);
    },
    pendingCount: () => engine.pendingCount(),
    flush: options => engine.flush(options),
    stop: () => engine.stop(),
    failedReason: (store, id) => engine.failedReason(store, id),
    onApplied: applied.add,
    notifyApplied: applied.call,
    install(started) {
      engine = started;
      const own = deletions.filter(({ accountId }) => accountId !== '' && accountId === readAccountId());
      deletions = [];
      for (const { mark } of own) started.markDirty(...mark);
      return () => {
        if (engine === started) engine = noEngine;
      };
    },
  };
}

export const cloudSync = createCloudSyncService();
