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
  credentials: {
    tmpSecretId: string;
    tmpSecretKey: string;
    sessionToken: string;
  };
}

/** Short-lived access to the public bucket in which models find a user's references. */
export interface CosStsCredential
  extends Pick<StorageCredential, 'bucket' | 'region' | 'prefix' | 'expiredTime' | 'credentials'> {
  /** A delivery network that serves the bucket. */
  cdnDomain?: string;
}

/** Where the cloud store keeps an account's objects. */
export const storagePrefixOf = (apiId: string): string => `users/${apiId}/`;
