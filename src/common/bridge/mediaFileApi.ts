import type { HostResult, ResultWith } from '../results';
import type { FilePiece, MediaBytes } from './assetStoreApi';

export interface FileDialogFilter {
  name: string;
  /** Without dots. */
  extensions: string[];
}

export interface SavedMedia {
  path: string;
  /** The SHA-256 of the file as it lies on disk. */
  hash: string;
  size: number;
  mimeType?: string;
}

interface SaveRequest {
  projectId?: string;
  /** A plain file name; a file of that name is replaced. */
  filename: string;
  /** Used while no storage root is configured. */
  rootPath?: string;
}

export interface FileImportProgress {
  token: string;
  phase: 'hash' | 'copy' | 'remux';
  done: number;
  total: number;
  /** On the last report of hashing and copying, and on the one that announces the remux. */
  final: boolean;
}

declare module './api' {
  interface HostApi {
    /** Null when the user cancelled. */
    selectFolder(): Promise<string | null>;
    selectSaveFile(options?: {
      title?: string;
      defaultPath?: string;
      filters?: FileDialogFilter[];
    }): Promise<string | null>;
    /** The path of a file that the user dropped or picked; empty when it has none. */
    getPathForFile(file: File): Promise<string>;
    writeBinaryFile(file: { filePath: string; buffer: MediaBytes; piece?: FilePiece }): Promise<HostResult>;
    /** `dataUrl` may also be a web address, which the host downloads with `headers`. */
    saveImage(
      image: SaveRequest & { dataUrl?: string; buffer?: MediaBytes; headers?: Record<string, string> },
    ): Promise<ResultWith<SavedMedia>>;
    saveVideo(
      video: SaveRequest & { dataUrl?: string; bytes?: MediaBytes; headers?: Record<string, string> },
    ): Promise<ResultWith<SavedMedia>>;
    saveAudio(
      audio: SaveRequest & { dataUrl?: string; audioUrl?: string },
    ): Promise<ResultWith<{ path: string }>>;
    saveAudioFromPath(audio: {
      filename: string;
      sourcePath: string;
      rootPath?: string;
    }): Promise<ResultWith<{ path: string }>>;
    saveAudioWithMetadata(audio: {
      buffer: MediaBytes;
      filename: string;
      hash: string;
      metadata: Record<string, unknown>;
    }): Promise<ResultWith<{ audioPath: string; metadataPath: string }>>;
    /** Takes an `asset:` address or a path. */
    hashFile(path: string, progressToken?: string): Promise<ResultWith<{ hash: string }>>;
    /** Asks the user where to save a copy of an `asset:` address; `cancelled` when he has closed the dialog. */
    downloadAsset(asset: { url: string; fileName?: string }): Promise<HostResult>;
    /** Copies a file into the storage root under a new name. */
    copyFileToProject(file: {
      projectId?: string;
      sourcePath: string;
      filename: string;
      rootPath: string;
      progressToken?: string;
    }): Promise<ResultWith<{ path: string }>>;
    onFileImportProgress(listener: (progress: FileImportProgress) => void): Unsubscribe;
    openFileLocation(path: string): Promise<HostResult>;
    showItemInFolder(path: string): Promise<HostResult>;
  }
}
