import { assetHashOf, decodeAssetText, isLocalAssetUrl, toAssetUrl } from '@/common/assetUrl';
import { errorCode } from '@/common/errors';
import { createLog } from '@/common/log';
import { platformHost } from '@/platform/platformHost';
import { platformMedia } from '../../media/platformMedia';
import { queueMediaDownload } from './downloadQueue';

const log = createLog('cloudSync');

/** How a record that goes to the cloud names a medium. */
export interface CloudRef {
  /** Empty for none. */
  url: string;
  /** The file of this machine behind it. */
  path?: string;
  /** The medium will never be in the cloud. */
  mediaState?: 'local-only';
}

const neverUploadedCodes = ['FILE_TOO_LARGE', 'NOT_READABLE_MEDIUM'];
const unreadableCodes = ['FILE_MISSING', 'FILE_READ_ERROR', 'EACCES', 'EPERM', 'EISDIR', 'EBUSY', 'EIO'];

/** Whether a failure concerns one file only, so that other records can go on. */
export const isRowLocalError = (error: unknown): boolean => unreadableCodes.includes(errorCode(error) ?? '');

const hasFiles = () => platformHost.capabilities.localFiles;

/** The file of this machine that holds the bytes. */
export const locateLocalMedia = async (hash: string): Promise<string | null> =>
  (await platformHost.cloudMedia.locate?.(hash)) ?? null;

/** The path behind an asset URL that is no hash reference. */
export function pathOfAssetUrl(url: string): string {
  const path = decodeAssetText(url.replace(/^asset:\/\/\/?/, ''));
  return /^([A-Za-z]:[\\/]|\/)/.test(path) ? path : `/${path}`;
}

async function resolveHash(hash: string): Promise<CloudRef> {
  const url = toAssetUrl(hash);
  if (!hasFiles()) return { url };
  const { cloudMedia } = platformHost;
  try {
    const path = await locateLocalMedia(hash);
    if (!path) queueMediaDownload(hash);
    else if (!(await cloudMedia.isInCloud(hash))) {
      await cloudMedia.ensureUploaded({ hash, source: { kind: 'localFile', path } });
    }
    return path ? { url, path } : { url };
  } catch (error) {
    log.info('hash 引用入队确认失败', hash.slice(0, 12), error);
    return { url };
  }
}

/** The hash under which the cloud has a file that is gone from this machine. */
async function uploadedHashOf(path: string): Promise<string | undefined> {
  const { cloudMedia } = platformHost;
  const named = /([a-f0-9]{64})[^\\/]*$/.exec(path)?.[1];
  if (named && (await cloudMedia.isInCloud(named))) return named;
  return (await cloudMedia.hashForPath?.(path)) ?? undefined;
}

async function resolvePath(path: string): Promise<CloudRef> {
  try {
    const { hash } = await platformHost.cloudMedia.ensureUploaded({ source: { kind: 'localFile', path } });
    return { url: toAssetUrl(hash), path };
  } catch (error) {
    const code = errorCode(error) ?? '';
    if (neverUploadedCodes.includes(code)) return { url: '', mediaState: 'local-only' };
    const hash = code === 'FILE_MISSING' && (await uploadedHashOf(path));
    if (hash) return { url: toAssetUrl(hash) };
    throw error;
  }
}

/** Names a medium by its hash and sees to it that the cloud gets it. Other addresses stay as they are. */
export async function resolveCloudRef(url: string | undefined): Promise<CloudRef> {
  if (!url) return { url: '' };
  const hash = assetHashOf(url);
  if (hash) return resolveHash(hash);
  const isFile = hasFiles() && url.startsWith('asset://') && isLocalAssetUrl(url);
  return isFile ? resolvePath(pathOfAssetUrl(url)) : { url };
}

/** The reference for an entry of the asset cache whose file is gone and lies nowhere else on this machine. */
async function probeCacheEntry(url: string, hash: string): Promise<CloudRef | undefined> {
  const { cacheDir } = (await platformMedia().getAssetCacheDir?.()) ?? {};
  if (!cacheDir) return undefined;
  const entry = await platformMedia().statAssetFile?.(`${cacheDir}/${url.slice('asset://'.length)}`);
  if (entry?.success || (await locateLocalMedia(hash))) return undefined;
  if (!(await platformHost.cloudMedia.isInCloud(hash)))
    return { url: toAssetUrl(hash), mediaState: 'local-only' };
  queueMediaDownload(hash);
  return { url: toAssetUrl(hash) };
}

async function resolveProbed(url: string): Promise<CloudRef> {
  const hash = assetHashOf(url);
  const isCacheEntry = hasFiles() && hash && url.includes('.');
  const lost =
    isCacheEntry &&
    (await probeCacheEntry(url, hash).catch(error => void log.info('缓存条目探测失败，按原口径', error)));
  return lost || resolveCloudRef(url);
}

/** As `resolveCloudRef`, but a medium that is lost or whose upload was given up stays a local one. */
export async function toCloudRef(url: string, { retryFailed = false } = {}): Promise<CloudRef> {
  const ref = await resolveProbed(url);
  const hash = assetHashOf(ref.url);
  if (!hasFiles() || ref.mediaState || !hash) return ref;
  const failure = await platformHost.cloudMedia.uploadFailed(hash).catch(() => null);
  if (!failure || (retryFailed && failure !== 'FILE_TOO_LARGE')) return ref;
  if (!assetHashOf(url)) return { url: '', mediaState: 'local-only' };
  const path = ref.path ?? (await locateLocalMedia(hash).catch(() => null));
  return path ? { url: toAssetUrl(path), mediaState: 'local-only' } : ref;
}
