import { extensionForMimeType } from '@/common/mediaTypes';

export const unknownType = 'application/octet-stream';

/** Bytes as the cloud records them. */
export interface Medium {
  hash: string;
  /** Without the dot. */
  ext: string;
  mime: string;
  size: number;
}

export interface WebUploadRow extends Medium {
  /** Missing when nobody was signed in; such a row waits until an account queues the same bytes. */
  owner?: string;
  /** Further accounts that have queued the same bytes in this browser. */
  coOwners?: string[];
  attempts: number;
  /** Epoch milliseconds before which it isn't tried. */
  nextAt: number;
}

export interface CachedBlob {
  blob: Blob;
  mime: string;
}

export const mediumOf = (hash: string, { blob, mime }: CachedBlob): Medium => ({
  hash,
  ext: extensionForMimeType(mime) ?? 'bin',
  mime,
  size: blob.size,
});

/** How the keys of the key-value rows begin. A hash or an id follows. */
export const rowPrefixes = {
  objectKey: 'key:',
  extension: 'ext:',
  /** Why an upload was given up. */
  uploadFailure: 'uploadFail:',
  conversation: 'conv:',
  projectSummary: 'projectSummary:',
  projectBody: 'projectBody:',
  sentBodies: 'sentBodies:',
} as const;
