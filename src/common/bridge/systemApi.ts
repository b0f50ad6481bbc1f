import type { HostResult, ResultWith } from '../results';
import type { MediaBytes } from './assetStoreApi';

export interface SystemInfo {
  /** "win32", "darwin", "linux"; "web" in the browser edition. */
  platform: string;
  arch: string;
  /** The host runs under ARM64 translation. */
  translated: boolean;
  osRelease: string;
  cpuCount: number;
  /** In bytes. */
  totalMemory: number;
  shellVersion: string;
  runtimeVersion: string;
  engineVersion: string;
  gpuFeatureStatus?: Record<string, string>;
}

/** A picture from the clipboard: a file, or its bytes when none could be written. */
export interface ClipboardImage {
  path?: string;
  buffer?: Uint8Array;
  mimeType?: string;
}

declare module './api' {
  interface HostApi {
    getSystemInfo(): Promise<SystemInfo>;
    /** Opens a web or mail address in the system's program for it. */
    openExternal(address: string): Promise<HostResult>;
    readFile(path: string): Promise<ResultWith<{ data: string }>>;
    writeFile(path: string, text: string): Promise<HostResult>;
    readBinaryFileAsBase64(path: string): Promise<ResultWith<{ data: string; mimeType: string }>>;
    deleteFile(path: string): Promise<HostResult>;
    /** Deletes the files of a folder; its subfolders stay and are named in `errors`. */
    emptyDirectory(path: string): Promise<HostResult & { deletedCount?: number; errors?: string[] }>;
    /** A GET that the host makes, free of the page's cross-origin limits. */
    proxyFetch(
      address: string,
      headers?: Record<string, string>,
    ): Promise<ResultWith<{ buffer: Uint8Array; contentType: string }>>;
    /** Looks for a file by its SHA-256 in one folder, subfolders not included. */
    findFileByHash(
      baseFolder: string,
      subfolder: string,
      hash: string,
    ): Promise<ResultWith<{ path: string }>>;

    readClipboardImage(): Promise<HostResult & ClipboardImage>;
    /** Whether the clipboard still holds the JPEG that the application itself put there. */
    isOwnJpegOnClipboard(): boolean;
    /** macOS only: puts the bytes on the clipboard as they are. */
    writeClipboardImageBytes(image: { mime: string; bytes: MediaBytes }): Promise<HostResult>;
    writeClipboardPng(bytes: MediaBytes): Promise<HostResult>;
    readClipboardFiles(): Promise<HostResult & { paths: string[] }>;
    /** Absent where the desktop can't start a drag; pages then offer none. */
    startDrag(files: {
      filePath?: string;
      filePaths?: string[];
      icon?: string;
    }): Promise<HostResult & { count?: number }>;
  }
}
