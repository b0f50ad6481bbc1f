import type { AccountIdentity } from '../results';

export interface AdminApiRequest {
  method: 'GET' | 'POST' | 'PUT' | 'DELETE';
  /** Begins with "/api/" and may carry a query. */
  path: string;
  body?: unknown;
  /** Who calls. The host signs a request that names it; one without goes out as a public read. */
  identitySource?: string;
  authToken?: string;
  apiId?: string;
  timeoutMs?: number;
}

interface AdminExchange {
  httpStatus?: number;
  /** How long the back end asks the caller to wait. */
  retryAfterMs?: number;
  /** The back end's clock in epoch milliseconds. */
  serverTime?: number;
}

export type AdminApiResult<Data = unknown> = AdminExchange &
  ({ success: true; data: Data } | { success: false; code: string; error: string });

/** The answer of a cloud store call: each failure has a code that the uploader sorts it by. */
export type CloudResult<Payload> = ({ success: true } & Payload) | CloudFailure;

export interface CloudFailure {
  success: false;
  code: string;
  error: string;
}

/** A medium of an account, known by the hash of its bytes. */
export interface CloudMediaRequest {
  hash: string;
  identity: AccountIdentity;
}

export interface CloudMediaUpload extends CloudMediaRequest {
  filePath: string;
  /** Without the dot. */
  ext: string;
  mime: string;
}

export interface CloudProjectWrite {
  key: string;
  /** JSON: a text, or its UTF-8 bytes. */
  content: string | Uint8Array;
  identity: AccountIdentity;
  /** Limits the compressed size. */
  maxBytes: number;
}

export interface CloudProjectRead {
  bodyKey: string;
  identity: AccountIdentity;
}

declare module './api' {
  interface HostApi {
    adminApi(request: AdminApiRequest): Promise<AdminApiResult>;

    cloudMediaHash(
      filePath: string,
    ): Promise<CloudResult<{ hash: string; size: number; mtimeMs: number; ext: string }>>;
    /** `registered`: the cloud held these bytes already, and nothing was sent. */
    cloudMediaUpload(upload: CloudMediaUpload): Promise<CloudResult<{ registered: boolean }>>;
    /** Fetches a medium into the asset store. */
    cloudMediaDownload(request: CloudMediaRequest): Promise<CloudResult<{ filePath: string }>>;
    /** Where the asset store of this machine holds a medium, if it does. */
    cloudMediaLocate(hash: string): Promise<CloudResult<{ filePath: string | null; ext: string | null }>>;
    /** `size` is the compressed size. */
    cloudProjectWrite(request: CloudProjectWrite): Promise<CloudResult<{ size: number }>>;
    cloudProjectRead(request: CloudProjectRead): Promise<CloudResult<{ data: string }>>;
  }
}
