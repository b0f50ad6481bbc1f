import type { SyncBody } from '@/platform/cloudMedia/syncRows';
import type { SyncedStore } from '../cloudSync';

export interface LocalRecord {
  /** The record's id in the cloud. */
  id: string;
  body: SyncBody;
}

/** Runs a write unless the user has changed the record meanwhile. Edits wait for it, so it does nothing slow. */
export type GuardedWrite = (write: () => unknown) => Promise<void>;

export const unguarded: GuardedWrite = async write => void (await write());

/** Translates between one local collection and its cloud form. */
export interface SyncAdapter {
  store: SyncedStore;
  /** Records that can't be expressed now are left out. */
  listLocal(): Promise<LocalRecord[]>;
  snapshot(localId: string): Promise<SyncBody | null>;
  /**
   * Before the records of a page are applied one by one: writes at once what would be written anew for each of them.
   * It gets those of which this device has never heard, so no edit of the user's can be in the way.
   */
  prepare?(items: readonly StoreItem[]): void;
  /** Null removes. Records no change. What it writes goes through `guarded`. */
  applyFromCloud(cloudId: string, body: SyncBody | null, guarded: GuardedWrite): Promise<void>;
  /** Tells the collection's readers that records have changed under them. */
  notifyChanged(): void;
  /** Missing where both ids are the same. */
  cloudIdOf?(localId: string): Promise<string> | string;
  mediaHashOf?(body: SyncBody): string | null;
  /** Records with the same key are the same thing, saved on two devices. */
  dedupeKey?(body: SyncBody): string | null;
  updatedAtOf?(body: SyncBody): number | undefined;
}

/** A version of a record in the cloud. */
export interface StoreVersion {
  body: SyncBody;
  deleted?: boolean;
  clientUpdatedAt: number;
}

export interface StoreItem extends StoreVersion {
  id: string;
}

export interface StorePage {
  items: StoreItem[];
  nextCursor: number;
  hasMore: boolean;
  /** The cloud can't go on from this cursor. */
  resetRequired?: boolean;
}

export type StorePushItem = { id: string; clientUpdatedAt: number } & ({ body: SyncBody } | { delete: true });

export interface StorePushResult {
  id?: string;
  applied: boolean;
  /** The newer version that won. */
  current?: StoreVersion;
  error?: string;
}

export interface StoreResult<Data = unknown> {
  ok: boolean;
  /** 0 when no answer came. */
  status: number;
  data?: Data | null;
  code?: string;
  serverTimeMs?: number;
  retryAfterMs?: number;
}

/** The engine's only way to the cloud. Never rejects. */
export interface StoreTransport {
  putItem(
    store: string,
    id: string,
    body: SyncBody,
    clientUpdatedAt: number,
  ): Promise<StoreResult<StorePushResult>>;
  deleteItem(store: string, id: string, clientUpdatedAt: number): Promise<StoreResult<StorePushResult>>;
  batch(store: string, items: StorePushItem[]): Promise<StoreResult<{ results: StorePushResult[] }>>;
  pull(store: string, since: number, limit: number): Promise<StoreResult<StorePage>>;
}

export interface SyncReport {
  store: string;
  kind: 'push' | 'pull' | 'reconcile';
  code: string;
  count?: number;
}

/** The lock under which all windows push, pull and merge for an account. */
export const syncLockName = (owner: string): string => `tq-cloud-sync:${owner}`;
