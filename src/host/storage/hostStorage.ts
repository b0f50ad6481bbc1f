/** The user's choice of storage root, as the host remembers it. Read it at call time: it changes while the host runs. */
export interface StorageConfig {
  rootPath?: string;
  /** Milliseconds since the epoch. */
  lastUpdated?: number;
  [other: string]: unknown;
}

/** Where media lies on this machine. Made once at start-up, with `createHostStorage(paths)`. */
export interface HostStorage {
  readonly config: Readonly<StorageConfig>;
  /** Reads the configuration file; without a readable one the root stays unset. */
  load(): void;
  /** The current root, or an empty text. */
  getStorageRoot(): string;
  getInstallDir(): string;
  isInsideInstallDir(path: string): boolean;
  /** Holds content-addressed files that belong to no storage root. */
  readonly assetCacheDir: string;
  /** The file of a content hash, in the storage root or the cache. */
  findAssetFileByHash(hash: string): string | undefined;
  /** The file behind an `asset:` or `file:` address or a path; nothing when it isn't on this machine. */
  resolveLocalMediaPath(address: string): string | undefined;
}
