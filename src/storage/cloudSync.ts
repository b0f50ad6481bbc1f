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

/** The road to the running record sync. While none runs, changes are not recorded: its next start finds them. */
function createCloudSyncService(): CloudSync {
  let engine = noEngine;
  const callbacks = new Set<(store: SyncedStore) => void>();
  return {
    markDirty: (store, localId, op) => engine.markDirty(store, localId, op),
    pendingCount: () => engine.pendingCount(),
    flush: options => engine.flush(options),
    stop: () => engine.stop(),
    failedReason: (store, id) => engine.failedReason(store, id),
    onApplied(callback) {
      callbacks.add(callback);
      return () => void callbacks.delete(callback);
    },
    notifyApplied(store) {
      for (const callback of [...callbacks]) callback(store);
    },
    install(started) {
      engine = started;
      return () => {
        if (engine === started) engine = noEngine;
      };
    },
  };
}

export const cloudSync = createCloudSyncService();
