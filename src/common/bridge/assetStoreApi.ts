import type { HostResult, ResultWith } from '../results';

/** Bytes as a page sends them. The host answers bytes as `Uint8Array`. */
export type MediaBytes = Uint8Array | ArrayBuffer;

/** Bytes with the hash and the extension (without a dot) that name their file. */
export interface HashedBytes {
  buffer: MediaBytes;
  hash: string;
  extension: string;
}

/**
 * Where a piece stands in a file that is too large for one message. Pieces come one after the other; the target is
 * replaced with the one that completes the file.
 */
export interface FilePiece {
  offset: number;
  /** Tells the pieces of one transfer from those of another to the same target. */
  transferId?: string;
  /** "discard" gives up what was sent. */
  end?: 'complete' | 'discard';
}

declare module './api' {
  interface HostApi {
    /** A data URL of the picture, at most `maxSize` (800) pixels wide and high. */
    generateThumbnail(picture: {
      buffer: MediaBytes;
      maxSize?: number;
      mime?: string;
    }): Promise<ResultWith<{ dataUrl: string }>>;
    saveAssetCache(asset: HashedBytes): Promise<ResultWith<{ path: string }>>;
    /** A file that comes in pieces is kept only when its bytes have that hash. */
    saveAssetFile(
      asset: HashedBytes & { rootPath: string; piece?: FilePiece },
    ): Promise<ResultWith<{ path: string }>>;
    /**
     * For a file too large for the page to hash: the host names it, and answers its path to the last piece. The
     * pieces of one file share a `transferId` of the page's choice.
     */
    saveAssetPiece(asset: {
      buffer: MediaBytes;
      transferId: string;
      extension: string;
      rootPath: string;
      piece: FilePiece;
    }): Promise<ResultWith<{ path?: string }>>;
    /** Takes an `asset:` address or a path. */
    readAssetFile(address: string): Promise<ResultWith<{ buffer: Uint8Array; mimeType: string }>>;
    statAssetFile(address: string): Promise<ResultWith<{ size: number }>>;
    deleteAssetFile(path: string): Promise<HostResult>;
    checkAssetFile(path: string): Promise<HostResult & { exists: boolean; size?: number }>;
    /** Per address: whether its local file is there; null for an address that names no local place. */
    checkAssetFiles(addresses: string[]): Promise<(boolean | null)[]>;
    checkFileExists(path: string): Promise<boolean>;
    getAssetCacheDir(): Promise<ResultWith<{ cacheDir: string }>>;
    /** The path on disk of a file that is shipped with the pages, such as "/assets/…". */
    resolveAssetPath(path: string): Promise<string>;
  }
}
