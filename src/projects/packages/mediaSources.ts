import { isAssetReference, storedForm, toAssetUrl } from '@/common/assetUrl';
import { sha256Hex } from '@/common/contentHash';
import { localUrlToBlob } from '@/common/localUrl';
import {
  assetExtensions,
  extensionForMimeType,
  extensionOf,
  mimeTypeForExtension,
} from '@/common/mediaTypes';
import { isWebAddress } from '@/common/webAddress';
import { refuseForeignDocument } from '@/common/webPage';
import { platformHost } from '@/platform/platformHost';
import { bytesToBlob, readAssetAsBlob } from '@/storage/media/assetBytes';
import { platformMedia } from '@/storage/media/platformMedia';

/** A medium that can be read as often as needed, without ever being in memory as a whole. */
export interface MediaSource {
  hash: string;
  size: number;
  mimeType: string;
  /** An extension that the asset store knows, without the dot. */
  extension: string;
  open(): Promise<ReadableStream<Uint8Array>>;
}

const isLocalPath = (source: string) => /^([A-Za-z]:[\\/]|\/)/.test(source);

/** Files that are shipped with the pages are there in every installation. */
const isShipped = (source: string) =>
  source.startsWith('/assets/') || (globalThis.location && source.startsWith(`${location.origin}/`));

/** Whether an address names a medium that belongs to the project. */
export function isPackable(source: string): boolean {
  return (/^(data:|blob:|asset:\/\/|https?:\/\/)/.test(source) || isLocalPath(source)) && !isShipped(source);
}

function mediumOf(source: string, mimeType: string) {
  const named = /^(data|blob):/.test(source) ? '' : extensionOf(source);
  const extension = assetExtensions.includes(named) ? named : (extensionForMimeType(mimeType) ?? 'bin');
  return {
    extension,
    mimeType: mimeType || (mimeTypeForExtension(extension) ?? 'application/octet-stream'),
  };
}

async function sourceOfBlob(source: string, blob: Blob): Promise<MediaSource> {
  return {
    hash: await sha256Hex(blob),
    size: blob.size,
    ...mediumOf(source, blob.type),
    open: async () => blob.stream(),
  };
}

async function fetchMedium(source: string): Promise<Blob> {
  const response = await fetch(source).catch(() => undefined);
  if (response?.ok) return response.blob();
  const { proxyFetch } = platformHost.http;
  if (!proxyFetch) throw new Error(`Unable to download remote asset: ${source}`);
  const answer = await proxyFetch(source);
  if (!answer.success || !answer.buffer) {
    throw new Error(answer.error || `Unable to proxy-download remote asset: ${source}`);
  }
  return bytesToBlob(answer.buffer, answer.contentType ?? '');
}

async function download(source: string): Promise<Blob> {
  const medium = await fetchMedium(source);
  await refuseForeignDocument(medium);
  return medium;
}

/** The host hashes the file and serves its bytes as they are read. */
async function sourceOfFile(source: string): Promise<MediaSource> {
  const { hashFile, statAssetFile } = platformMedia();
  if (!hashFile || !statAssetFile) {
    throw new Error('Local asset reading is not available in the current environment');
  }
  const found = await statAssetFile(source);
  // The host hashes whatever the user chooses. Only what it finds for a document may be hashed here.
  const hashed = found.success ? await hashFile(source) : found;
  if (!found.success || !hashed.success) {
    throw new Error(hashed.error || `Unable to read local asset: ${source}`);
  }
  async function read(method: 'GET' | 'HEAD') {
    const answer = await fetch(isAssetReference(source) ? source : toAssetUrl(source), {
      method,
      headers: { Accept: storedForm },
    });
    if (!answer.ok) throw new Error(`Unable to read local asset: ${source}`);
    return answer;
  }
  // Not every file that the host finds is served. Once the package is being written, it is too late to leave one out.
  await read('HEAD');
  return {
    hash: hashed.hash,
    size: found.size,
    ...mediumOf(source, ''),
    open: async () => (await read('GET')).body ?? new Blob().stream(),
  };
}

export async function loadMediaSource(source: string): Promise<MediaSource> {
  if (/^(data|blob):/.test(source)) return sourceOfBlob(source, await localUrlToBlob(source));
  if (isWebAddress(source)) return sourceOfBlob(source, await download(source));
  if (!isAssetReference(source) && !isLocalPath(source))
    throw new Error(`Unsupported media source: ${source}`);
  if (platformHost.capabilities.localFiles) return sourceOfFile(source);
  const { blob, error } = await readAssetAsBlob(source, '');
  if (!blob) throw new Error(error || `Unable to read local asset: ${source}`);
  return sourceOfBlob(source, blob);
}
