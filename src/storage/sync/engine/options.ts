import { createSerialQueue, wait } from '@/common/async';
import type { SyncDb } from '@/platform/cloudMedia/syncDb';
import { type SyncedStore, syncedStores } from '../../cloudSync';
import type { StoreTransport, SyncAdapter, SyncReport } from '../records';

export interface CloudSyncOptions {
  db: SyncDb;
  transport: StoreTransport;
  adapters: readonly SyncAdapter[];
  /** The account to sync for; null stops all work. */
  owner(): string | null;
  now?(): number;
  sleep?(ms: number): Promise<void>;
  /** Tasks of the same name run one after the other. */
  lock?(name: string, task: () => Promise<void>): Promise<void>;
  /** When false, nothing is pushed before `flush`. */
  autoRetry?: boolean;
  /** More waiting changes of a store than this go in batches. */
  batchThreshold?: number;
  pullPage?: number;
  pullIntervalMs?: number;
  pushDebounceMs?: number;
  report?(report: SyncReport): void;
  /** Changes from the cloud were written into a store. */
  onApplied?(store: SyncedStore): void;
  /** Why a medium's upload was given up. */
  uploadFailed?(hash: string): Promise<string | null>;
  /** Whether a request that was refused may be repeated with a renewed login. */
  recoverIdentity?(lastRequestAt: number): Promise<boolean>;
}

export function withDefaults(given: CloudSyncOptions) {
  return {
    ...given,
    adapters: syncedStores.flatMap(store => given.adapters.filter(adapter => adapter.store === store)),
    now: given.now ?? Date.now,
    sleep: given.sleep ?? wait,
    lock: given.lock ?? createSerialQueue(),
    autoRetry: given.autoRetry ?? true,
    batchThreshold: given.batchThreshold ?? 20,
    pullPage: given.pullPage ?? 500,
    pullIntervalMs: given.pullIntervalMs ?? 300_000,
    pushDebounceMs: given.pushDebounceMs ?? 500,
  };
}

export type EngineOptions = ReturnType<typeof withDefaults>;
