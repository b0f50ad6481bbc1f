/** A record as the cloud keeps it. */
export type SyncBody = Record<string, unknown>;

interface RecordRow {
  key: string;
  /** The account's id. */
  owner: string;
  store: string;
  /** The record's id in the cloud. */
  id: string;
  /** The stamp of its last known change. */
  localUpdatedAt: number;
}

/** A change that the cloud doesn't have yet. A newer change of the record replaces it. */
export interface SyncOutboxRow extends RecordRow {
  op: 'put' | 'delete';
  body?: SyncBody;
  /** Tells the row from a later one of the same key. */
  mark: number;
}

export interface SyncMetaRow extends RecordRow {
  /** The digest of the body that both sides last agreed on; absent for a record that never synced. */
  lastSyncedHash?: string;
  /**
   * The digest of a pulled body that is being written. Should the page end just then, the next start must not take that
   * body for a change of the user's and push it over newer ones.
   */
  incomingHash?: string;
  /** Why the cloud refused the record for good. */
  failed?: string;
}

/** Where the next pull of a store begins. Merged markers have the same form, without a store. */
export interface SyncCursorRow {
  key: string;
  owner: string;
  store?: string;
  seq: number;
}

/** The hash of the bytes that a file was found to hold. */
export interface HashRow {
  path: string;
  mtimeMs: number;
  size: number;
  hash: string;
  ext: string;
  mime: string;
}

export interface CloudUploadRow {
  key: string;
  owner: string;
  hash: string;
  ext: string;
  mime: string;
  size: number;
  path: string;
  state: 'queued' | 'uploaded' | 'failed';
  /** Failed tries so far. */
  attempts: number;
  /** When the upload may be tried again. */
  nextAt: number;
  /** Why the upload was given up. */
  failed?: string;
}

/** Every key begins with its owner, so an owner's rows, and those of one of their stores, lie together. */
export const syncRowKey = (owner: string, ...names: string[]): string => [owner, ...names].join('|');
