/** What the page sends to the thumbnail worker, and what comes back under the same id. */
export interface ThumbnailRequest {
  id: number;
  blob: Blob;
  maxSize: number;
}

export type ThumbnailOutcome =
  /** The picture fits as it is. */
  | { small: true }
  /** A JPEG. */
  | { blob: Blob }
  | { error: string };

export type ThumbnailReply = ThumbnailOutcome & { id: number };
