import type { DBSchema, IDBPDatabase, IDBPTransaction, StoreNames } from 'idb';
import type { AssetMetadata, AudioMetadata } from '../assets/records';
import type { LibraryItem } from '../library/records';
import type { ProjectRecord } from '../projects/records';

export const databaseVersion = 7;

/** A voice that the user has named. Owned by the speech workbench, which keeps more fields than these. */
export interface VoiceRole {
  voiceId: string;
  roleName: string;
  roleNameEn?: string;
  /** The sound from which the voice was cloned. */
  referenceAudioUrl?: string;
  tags?: string[];
  description?: string;
  category?: string;
  createdAt: number;
  updatedAt: number;
  [field: string]: unknown;
}

/** The page's own database. */
export interface StudioSchema extends DBSchema {
  /** Blobs that earlier versions kept here, under the asset's id or "asset-" and the id. Only read. */
  media: { key: string; value: unknown };
  asset_metadata: {
    key: string;
    value: AssetMetadata | AudioMetadata;
    indexes: { 'by-hash': string; 'by-filePath': string };
  };
  /** Project bodies under their project's id. */
  projects: { key: string; value: ProjectRecord };
  library: { key: string; value: LibraryItem; indexes: { category: string; timestamp: number } };
  voice_roles: {
    key: string;
    value: VoiceRole;
    indexes: { roleName: string; createdAt: number; updatedAt: number };
  };
}

export type StudioDatabase = IDBPDatabase<StudioSchema>;
export type StoreName = StoreNames<StudioSchema>;

type Upgrade = IDBPTransaction<StudioSchema, StoreName[], 'versionchange'>;

/** Adds what a database of any earlier version lacks. Nothing is ever deleted or rewritten. */
export function upgradeDatabase(database: StudioDatabase, transaction: Upgrade): void {
  const has = (name: StoreName) => database.objectStoreNames.contains(name);

  if (!has('media')) database.createObjectStore('media');

  const assets = has('asset_metadata')
    ? transaction.objectStore('asset_metadata')
    : database.createObjectStore('asset_metadata', { keyPath: 'id' });
  if (!assets.indexNames.contains('by-hash')) assets.createIndex('by-hash', 'hash');
  if (!assets.indexNames.contains('by-filePath')) assets.createIndex('by-filePath', 'filePath');

  if (!has('projects')) database.createObjectStore('projects');

  if (!has('library')) {
    const library = database.createObjectStore('library', { keyPath: 'id' });
    library.createIndex('category', 'category');
    library.createIndex('timestamp', 'timestamp');
  }

  if (!has('voice_roles')) {
    const roles = database.createObjectStore('voice_roles', { keyPath: 'voiceId' });
    roles.createIndex('roleName', 'roleName');
    roles.createIndex('createdAt', 'createdAt');
    roles.createIndex('updatedAt', 'updatedAt');
  }
}
