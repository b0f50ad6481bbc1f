import { decodeAssetText, isAssetReference, toAssetUrl } from '@/common/assetUrl';
import { TimeoutError, withTimeout } from '@/common/async';
import { errorMessage } from '@/common/errors';
import { localUrlToBlob } from '@/common/localUrl';
import { LruMap } from '@/common/lruMap';
import { notAMediumText, refuseForeignDocument } from '@/common/webPage';
import { platformHost } from '@/platform/platformHost';
import { platformMedia } from './platformMedia';

/** A temporary address and the way to release it. Releasing one that needs none does nothing. */
export interface LoanedUrl {
  url: string;
  revoke(): void;
}

export function lendObjectUrl(blob: Blob): LoanedUrl {
  const url = URL.createObjectURL(blob);
  return { url, revoke: () => URL.revokeObjectURL(url) };
}

/** Why the bytes of an asset could not be read when that was last tried. */
const readErrors = new LruMap<string, string>(500);

export function assetReadError(url: string): string | undefined {
  return readErrors.get(url);
}

/** Without an error the asset counts as readable again. */
export function noteAssetRead(url: string, error?: string): void {
  if (error) readErrors.set(url, error);
  else readErrors.delete(url);
}

/** The desktop edition serves local files to `fetch`. However large a file is, its bytes stay on the disk. */
async function fetchLocalFile(asset: string): Promise<Blob | undefined> {
  if (!platformHost.capabilities.localFiles) return undefined;
  const response = await fetch(asset).catch(() => undefined);
  return response?.ok ? response.blob() : undefined;
}

export async function readAssetAsBlob(
  asset: string,
  fallbackMimeType: string,
): Promise<{ blob: Blob | null; error?: string }> {
  const media = platformMedia();
  if (media.readAssetBlob) {
    const answer = await media.readAssetBlob(asset);
    if (!answer.success || !answer.blob) return { blob: null, error: answer.error };
    const type = answer.mimeType || fallbackMimeType;
    return { blob: answer.blob.type === type ? answer.blob : new Blob([answer.blob], { type }) };
  }
  const file = await fetchLocalFile(asset);
  if (file) return { blob: file };
  // The host knows why there is no such file.
  const answer = await media.readAssetFile?.(asset);
  if (!answer?.success || !answer.buffer) return { blob: null, error: answer?.error };
  return { blob: bytesToBlob(answer.buffer, answer.mimeType || fallbackMimeType) };
}

export function bytesToBlob(bytes: Uint8Array, type: string): Blob {
  return new Blob([bytes as Uint8Array<ArrayBuffer>], { type });
}

/** An address whose bytes the page may read back from a canvas. What can't be read comes back as it was given. */
export async function resolveAssetObjectUrl(
  url: string,
  fallbackMimeType = 'application/octet-stream',
): Promise<LoanedUrl> {
  if (isAssetReference(url)) {
    try {
      const { blob, error } = await readAssetAsBlob(url, fallbackMimeType);
      if (blob || error) noteAssetRead(url, error);
      if (blob) return lendObjectUrl(blob);
    } catch {
      noteAssetRead(url);
    }
  }
  return { url, revoke() {} };
}

/** Files of the asset cache that projects of earlier versions name without their folder. */
async function readFromAssetCache(asset: string): Promise<Blob | undefined> {
  const { getAssetCacheDir, readAssetFile, readAssetBlob } = platformMedia();
  const name = decodeAssetText(asset.replace(/^asset:(\/\/)?/, ''));
  if (readAssetBlob || !getAssetCacheDir || !readAssetFile || /^\/|^[A-Za-z]:[\\/]/.test(name))
    return undefined;
  const { cacheDir } = await getAssetCacheDir();
  if (!cacheDir) return undefined;
  const answer = await readAssetFile(toAssetUrl(`${cacheDir}/${name}`));
  return answer.success ? bytesToBlob(answer.buffer, answer.mimeType) : undefined;
}

async function readLocalMedium(asset: string, fallbackMimeType: string): Promise<Blob> {
  const { blob, error } = await readAssetAsBlob(asset, fallbackMimeType);
  const found = blob ?? (await readFromAssetCache(asset));
  if (!found) throw new Error(error || '素材无法读取');
  return found;
}

/** Web media as the host fetches them: it isn't bound by the other site's rules. */
async function askHostForWebMedium(url: string, fallbackMimeType: string) {
  const answer = await platformHost.http.proxyFetch?.(url).catch(() => undefined);
  if (!answer?.success || !answer.buffer) return { blob: undefined, error: answer?.error };
  const blob = bytesToBlob(answer.buffer, answer.contentType || fallbackMimeType);
  return refuseForeignDocument(blob).then(
    () => ({ blob, error: undefined }),
    error => ({ blob: undefined, error: errorMessage(error) }),
  );
}

/** The medium's bytes; nothing when the host can't fetch it. */
export const fetchThroughHost = async (url: string, fallbackMimeType: string): Promise<Blob | undefined> =>
  (await askHostForWebMedium(url, fallbackMimeType)).blob;

/** A site has answered, but not with the medium: the address has mostly expired. */
export class RefusedMediaError extends Error {
  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message);
  }
}

/** From the words of whoever has downloaded it: a page in place of the medium comes with a good status. */
const statusSaid = (said: string) =>
  said.includes(notAMediumText) ? 200 : Number(/HTTP (\d{3})/.exec(said)?.[1] ?? 0);

export function downloadError(said = ''): Error {
  const status = statusSaid(said);
  return status ? new RefusedMediaError(said, status) : new Error(said);
}

/** No site has answered: the network is down, or that site is. */
export class UnreachableMediaError extends Error {}

/** As long as the host waits. The browser itself would wait for ever. */
const silentMs = 60_000;

async function readWebMedium(url: string, fallbackMimeType: string): Promise<Blob> {
  const { blob: proxied, error = '' } = await askHostForWebMedium(url, fallbackMimeType);
  if (proxied) return proxied;
  const ask = (init?: RequestInit) => withTimeout(fetch(url, init), silentMs, '请求超时');
  // Some sites want to know who is signed in, and others forbid to say.
  const response = await ask({ credentials: 'include' })
    .catch(error => (error instanceof TimeoutError ? undefined : ask()))
    .catch(() => undefined);
  const name = fallbackMimeType.startsWith('image/') ? '原图' : '素材';
  const status = response?.status ?? statusSaid(error);
  if (status && !response?.ok) {
    const why = [200, 401, 403, 404, 410].includes(status)
      ? '的链接已失效，请重新生成或重新选择'
      : `加载失败，请稍后重试（HTTP ${status}）`;
    throw new RefusedMediaError(name + why, status);
  }
  // The network's own messages are English.
  if (!response)
    throw new UnreachableMediaError(
      /[\u4e00-\u9fa5]/.test(error) ? error : '远程媒体下载失败，链接可能已过期',
    );
  const blob = await response.blob();
  if (blob.size === 0) throw new Error(`${name}数据为空`);
  await refuseForeignDocument(blob).catch(error => {
    throw downloadError(errorMessage(error));
  });
  return blob;
}

/**
 * The bytes behind any media address that the studio uses: data, blob, asset or web. Whoever needs bytes asks here, and
 * a stored file stays on the disk, however large it is.
 */
export async function readAddressBlob(url: string, fallbackMimeType: string): Promise<Blob> {
  if (/^(data|blob):/.test(url)) return localUrlToBlob(url);
  return isAssetReference(url)
    ? readLocalMedium(url, fallbackMimeType)
    : readWebMedium(url, fallbackMimeType);
}
