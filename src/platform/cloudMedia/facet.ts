export interface CloudMediaSource {
  source: { kind: 'localFile'; path: string } | { kind: 'webBlob'; hash: string };
  /** Spares hashing the file. */
  hash?: string;
  ext?: string;
}

/** The signed-in account's media in the cloud, each known by the hash of its bytes. Failures carry a `code`. */
interface SharedCloudMedia {
  /** Answers as soon as the medium is queued. */
  ensureUploaded(medium: CloudMediaSource): Promise<{ hash: string; ext: string }>;
  isInCloud(hash: string): Promise<boolean>;
  inCloud(hashes: readonly string[]): Promise<Set<string>>;
  /** False when the medium was on this device already. */
  download(hash: string): Promise<boolean>;
  /** How many uploads of that account wait, or only those that are tried by that time: a full cloud's rest for an hour. */
  pendingCount(owner: string, dueBy?: number): Promise<number>;
  /** Why the upload was given up. */
  uploadFailed(hash: string): Promise<string | null>;
}

export interface DesktopCloudMedia extends SharedCloudMedia {
  /** A file of this machine that holds the bytes. */
  locate(hash: string): Promise<string | null>;
  /** The hash of the file that was uploaded from a path, even if it is gone since. */
  hashForPath(path: string): Promise<string | null>;
  /** Queues media again that failed, or that the cloud turned out to lack. */
  requeue(items: readonly { hash: string; path?: string }[]): Promise<void>;
  /** Tries one upload; answers how many it tried. */
  drainOnce(): Promise<number>;
  start(): void;
  stop(): void;
}

/** The members that only one edition has are optional. */
export type CloudMediaFacet = SharedCloudMedia &
  Partial<DesktopCloudMedia> & {
    fileMaxBytes?(): Promise<number>;
  };
