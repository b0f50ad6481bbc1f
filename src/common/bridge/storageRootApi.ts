import type { HostResult, ResultWith } from '../results';

export interface DirectoryCheck {
  exists: boolean;
  isDirectory: boolean;
  /** Exists and is a folder. */
  accessible: boolean;
  error?: string;
}

/** The sizes of the page's own data and caches, in bytes and as text. */
export interface StorageInfo {
  /** The user-data folder. */
  path: string;
  totalSize: number;
  totalSizeFormatted: string;
  coreDataSize: number;
  coreDataSizeFormatted: string;
  cacheSize: number;
  cacheSizeFormatted: string;
  cacheFileCount: number;
}

export interface ClearedCache {
  freedSpace: number;
  freedSpaceFormatted: string;
  deletedFiles: number;
  /** "<folder>: <reason>" for each folder that could not be deleted. */
  errors?: string[];
}

declare module './api' {
  interface HostApi {
    checkDirectory(path: string): Promise<DirectoryCheck>;
    /** Creates the storage root and its media folders where they are missing. */
    ensureStorageDirs(rootPath: string): Promise<HostResult>;
    /** The projects of the last root are copied. `hasAllProjects` is false when some couldn't be. */
    setStorageConfig(config: {
      rootPath: string;
    }): Promise<ResultWith<{ rootPath: string; hasAllProjects?: boolean }>>;
    /** `rootPath` is absent until the user has chosen a root. `formerRoots` are those before it, which may still hold media. */
    getStorageConfig(): Promise<HostResult & { rootPath?: string; formerRoots?: readonly string[] }>;
    getAppInstallDir(): Promise<ResultWith<{ installDir: string }>>;
    /** Creates the default root when it is missing; the caller decides whether to use it. */
    getDefaultStoragePath(): Promise<ResultWith<{ defaultPath: string }>>;
    getStorageInfo(): Promise<ResultWith<StorageInfo>>;
    /** Opens the user-data folder, not the storage root. */
    openStorageDir(): Promise<HostResult>;
    clearCache(): Promise<ResultWith<ClearedCache>>;
    getDirectorySize(path: string): Promise<HostResult & { size: number; fileCount: number }>;
    formatBytes(bytes: number): Promise<string>;
  }
}
