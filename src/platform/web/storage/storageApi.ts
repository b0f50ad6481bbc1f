/*
 * Calls the storage back end for credentials, key lookups and the two registrations around an
 * upload. Each call turns an unsuccessful answer into an HTTP failure with status and code, by
 * which callers can tell a refusal from other errors.
 */
import type { StorageCredential } from '@/common/storageCredential';
import { textOrEmpty } from '@/common/texts';
import type { Medium } from '../media/rows';
import { askBackEnd, httpFailure } from '../requests/backEnd';

/** The admin back end's storage API, as the session's user. */
export const askStorage = (method: string, path: string, body?: unknown, timeoutMs = 15_000) =>
  askBackEnd(method, `/api/admin/api/storage/${path}`, body, timeoutMs);

/**
 * Needs both an OK status and `success`. A failure without a code gets one from its status, such
 * as HTTP_500.
 */
export async function fetchStorageSts(): Promise<StorageCredential> {
  const { ok, status, fields } = await askStorage('POST', 'sts');
  if (ok && fields.success === true) return fields.data as StorageCredential;
  throw httpFailure(
    textOrEmpty(fields.message) || 'STS 签发失败',
    status,
    textOrEmpty(fields.code) || `HTTP_${status}`,
  );
}

/**
 * A medium makes this a POST with just the four fields picked here; without one it is a GET. An OK
 * answer whose data is null or absent still throws.
 */
async function callStorageAdmin<Data>(path: string, label: string, medium?: Medium): Promise<Data> {
  const body = medium && { hash: medium.hash, ext: medium.ext, mime: medium.mime, size: medium.size };
  const { ok, status, fields } = await askStorage(body ? 'POST' : 'GET', path, body);
  if (ok && fields.data != null) return fields.data as Data;
  throw httpFailure(
    `${label}：${textOrEmpty(fields.message) || `HTTP ${status}`}`,
    status,
    textOrEmpty(fields.code),
  );
}

/** Where the cloud holds a medium. */
export interface MediaKey {
  key: string;
  ext: string;
}

/** Answers the keys of those hashes that the cloud holds. */
export type MediaKeyLookup = (hashes: readonly string[]) => Promise<Record<string, MediaKey>>;

export const lookUpMediaKeys: MediaKeyLookup = async hashes => {
  // The hashes are joined unescaped, so they must hold no character with a meaning in a query.
  const path = `media/keys?hashes=${hashes.join(',')}`;
  return (await callStorageAdmin<{ items?: Record<string, MediaKey> }>(path, '查询素材失败')).items ?? {};
};

/** `registered`: the cloud holds these bytes already. */
export const prepareMedium = (medium: Medium) =>
  callStorageAdmin<MediaKey & { registered: boolean }>('media/prepare', '素材预登记失败', medium);

export const reportMedium = (medium: Medium) =>
  callStorageAdmin<unknown>('media/report', '素材登记失败', medium);
