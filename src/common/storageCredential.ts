/** Short-lived access to an account's area of the cloud store. Held in memory only, never logged. */
export interface StorageCredential {
  bucket: string;
  region: string;
  /** Every key of the account begins with it. */
  prefix: string;
  /** Unix seconds. */
  startTime: number;
  expiredTime: number;
  /** The largest object that the account may write. */
  fileMaxBytes?: number;
  /** Where the bucket answers in place of its public address, for pages: "https://store.example/{Bucket}". */
  addressTemplate?: string;
  credentials: {
    tmpSecretId: string;
    tmpSecretKey: string;
    sessionToken: string;
  };
}

/** What it takes to reach the objects of a bucket. */
export type BucketAccess = Omit<StorageCredential, 'prefix' | 'startTime' | 'fileMaxBytes'> & {
  startTime?: number;
};

/** Short-lived access to the public bucket in which models find a user's references. */
export interface CosStsCredential extends BucketAccess {
  prefix: string;
  /** A delivery network that serves the bucket. */
  cdnDomain?: string;
}

/** Where the cloud store keeps an account's objects. */
export const storagePrefixOf = (apiId: string): string => `users/${apiId}/`;
