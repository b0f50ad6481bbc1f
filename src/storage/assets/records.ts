/** What the page knows of a stored media file. One record per hash; `refCount` counts who uses the file. */
export interface AssetMetadata {
  id: string;
  hash: string;
  /** Absolute; the bare hash in the browser edition; may be empty. */
  filePath: string;
  refCount: number;
  createdAt: number;
  lastAccessed: number;
  size: number;
  mimeType: string;
  /** The address of a small picture. */
  thumbnail?: string;
}

/** What is known of an audio file beside its bytes. Shares the store with `AssetMetadata`; its id is "audio-" and the hash. */
export interface AudioMetadata {
  id: string;
  hash: string;
  filename: string;
  createdAt: number;
  updatedAt: number;
  [field: string]: unknown;
}

export function isAssetMetadata(row: AssetMetadata | AudioMetadata): row is AssetMetadata {
  return !row.id.startsWith('audio-');
}
