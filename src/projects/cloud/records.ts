export interface StorageFailure {
  ok: false;
  /** The answer's HTTP status; 0 when none came. */
  status: number;
  code: string;
  retryAfterMs?: number;
}

export type ProjectStorageResult<Data> = { ok: true; data: Data } | StorageFailure;

export const failure = (code: string, status = 0): StorageFailure => ({ ok: false, status, code });

/** The cloud copy is gone. Every other failure is passing trouble. */
export const isNotFound = (result: ProjectStorageResult<unknown>) => !result.ok && result.status === 404;

/** The server's record of a project. */
export interface CloudProjectView {
  id: string;
  name: string;
  /** A push names the revision that it starts from, and is refused when that is no longer this one. */
  rev: number;
  bodyKey: string;
  thumbnailHash?: string | null;
  updatedAt: string;
  sizeBytes: number;
  /** In the answer to a push: the media that the server doesn't hold yet. */
  missingHashes?: string[];
}

export interface CloudProjectEntry extends CloudProjectView {
  localId: string | null;
  /** Linked to a project on this device by the signed-in account. */
  bound: boolean;
  thumbnail: string | null;
  label: '已在本机' | '未下载';
  /** The project's id is taken on this device, so a download makes a copy that is not synced. */
  copyOnly: boolean;
}

/** Ties a project on this device to its cloud copy. */
export interface ProjectCloudLink {
  /** The one account that syncs the project. */
  owner: string;
  cloudId: string;
  /** The revision of the last push or pull; 0 before the first. */
  rev: number;
  syncedAt: number;
  /** When the project was last saved here, as far as that came after the sync began to follow it. */
  savedAt?: number;
  /** When the project had last been changed at that time; -1 makes it count as changed. */
  localSavedAtAtSync: number;
  /** The digest of what was pushed or pulled. */
  pushedHash?: string;
  /** The project's name in that digest. A name alone is nothing to push: it travels with the list of projects. */
  pushedName?: string;
  /** The chosen cover in that digest, or null. It travels as the name does. */
  pushedCover?: string | null;
  /** Why pushing has stopped. */
  lastError?: string;
  /** Media of the last push that are still on their way. */
  uploadingHashes?: string[];
  /** The bodies that were committed on `rev` without a good answer. */
  sentBodyKeys?: string[];
}

export interface ProjectSyncStatus {
  status:
    | 'synced'
    | 'uploading'
    | 'syncing'
    | 'downloading'
    | 'cloudNewer'
    | 'conflict'
    | 'failed'
    | 'unknown'
    | 'foreign';
  error?: string;
  /** Media, and how many of them are done. */
  count?: number;
  done?: number;
}

/** A project of this id is on the other side already. */
export type CloudConflictKind = 'cloudExists' | 'localExists';
export type CloudChoice = 'cancel' | 'copy' | 'overwrite';
export type Decide = (kind: CloudConflictKind, name: string) => Promise<CloudChoice>;

export type Progress = (done: number, total: number) => void;
