import type { ResultWith } from '../results';
import type { MediaBytes } from './assetStoreApi';

export interface CosUpload {
  /** The user's gateway key, for which storage credentials are issued. Empty in the browser edition. */
  apiKey: string;
  fileType: 'image' | 'video' | 'audio';
  filename: string;
  mimeType: string;
  /** The bytes, or the `asset:` address of a file on this machine, which the host reads as it sends it. */
  data: MediaBytes | string;
  /** A storage area, such as "real-person". */
  category?: string;
}

/** The actions of the asset library that the host signs: adding an asset, and asking for its state. */
export const arkAssetActions = ['CreateAsset', 'GetAsset'] as const;

export interface ArkAssetCall {
  action: (typeof arkAssetActions)[number];
  body?: Record<string, unknown>;
  config: { accessKeyId: string; accessKeySecret: string; region?: string };
}

/** A bucket of the user's own. */
export interface TosConfig {
  accessKeyId: string;
  accessKeySecret: string;
  bucket: string;
  region: string;
  endpoint?: string;
  prefix?: string;
}

export interface TosUpload {
  filename: string;
  data: MediaBytes;
  mimeType?: string;
  /** Without one, the bucket that the host's environment names. */
  config?: TosConfig;
}

declare module './api' {
  interface HostApi {
    /** Puts bytes into the product's object storage; `url` is public. */
    uploadToCos(upload: CosUpload): Promise<ResultWith<{ url: string; key: string; bucket: string }>>;
    uploadToTos(upload: TosUpload): Promise<ResultWith<{ url: string; objectKey: string; bucket: string }>>;
    /** A signed call to the Ark platform's asset library. */
    arkAssetCall(call: ArkAssetCall): Promise<ResultWith<{ data: unknown }>>;
  }
}
