import { assetHashOf } from '@/common/assetUrl';
import { createLimiter, createSingleFlight } from '@/common/async';
import { isContentHash } from '@/common/contentHash';
import { codedError, errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { mimeTypeForExtension } from '@/common/mediaTypes';
import type { AssetStream } from '../../platformHost';
import type { WebMediaContext } from '../context';
import type { MediaKey } from '../storage/storageApi';
import type { WebMediaStore } from './mediaStore';
import { type CachedBlob, rowPrefixes, unknownType } from './rows';

const log = createLog('web.media');

const cacheBudgetBytes = 2 * 1024 ** 3;
/** A canvas asks for all of its pictures at once. */
const atTheGate = createLimiter(6);

export const notSynced = 'MEDIA_NOT_SYNCED';

const fetchFailed =
  (what = '') =>
  (error: unknown): never => {
    throw codedError('MEDIA_FETCH_FAILED', what + errorMessage(error));
  };

/** In a browser a medium's path is its hash, bare or as an asset URL. */
export const hashIn = (reference: string): string | undefined =>
  isContentHash(reference) ? reference : assetHashOf(reference.replace(/^asset:\/+/, 'asset://'));

export function requireHash(reference: string): string {
  const hash = hashIn(reference);
  if (!hash) throw new Error(`INVALID_ASSET_REF:${reference.slice(0, 24)}`);
  return hash;
}

/** Goes well below the budget, or a full cache would be searched after every write. */
export async function trimCache(store: WebMediaStore): Promise<void> {
  if ((await store.approxBytes()) > cacheBudgetBytes) await store.evictLru(cacheBudgetBytes * 0.8);
}

export async function rememberKey(store: WebMediaStore, hash: string, { key, ext }: MediaKey) {
  try {
    await store.kvSet(rowPrefixes.objectKey + hash, key);
    await store.kvSet(rowPrefixes.extension + hash, ext);
  } catch (error) {
    log.warn('缓存对象键失败', hash.slice(0, 12), error);
  }
}

/** Where the cloud holds a medium, if it does. */
export async function findKey(
  { store, fetchMediaKeys }: WebMediaContext,
  hash: string,
): Promise<MediaKey | undefined> {
  const [key, ext] = await Promise.all([
    store.kvGet(rowPrefixes.objectKey + hash),
    store.kvGet(rowPrefixes.extension + hash),
  ]);
  if (key && ext) return { key, ext };
  const found = (await fetchMediaKeys([hash]).catch(fetchFailed()))[hash];
  if (found) await rememberKey(store, hash, found);
  return found;
}

const reading = createSingleFlight<string, CachedBlob | undefined>();

/** From this browser's database, else from the cloud into it. Nothing when neither holds the medium. */
export const readMedium = (context: WebMediaContext, hash: string) =>
  reading.run(hash, () => findMedium(context, hash));

async function findMedium(context: WebMediaContext, hash: string): Promise<CachedBlob | undefined> {
  const { store, cos } = context;
  const cached = await store.getBlob(hash);
  if (cached) return cached;
  const place = await findKey(context, hash);
  if (!place) return undefined;
  const object = await atTheGate(() => cos.getObject(place.key)).catch(fetchFailed('从 COS 拉取素材失败：'));
  const mime = object.type || mimeTypeForExtension(place.ext) || unknownType;
  const blob = object.slice(0, object.size, mime);
  try {
    await store.putBlob(hash, blob, mime);
    await trimCache(store);
  } catch (error) {
    log.warn('回填本地缓存失败', hash.slice(0, 12), error);
  }
  return { blob, mime };
}

/** A video plays straight from the cloud; it is not copied first. */
export async function resolveStream(context: WebMediaContext, hash: string): Promise<AssetStream> {
  if (await context.store.hasBlob(hash)) return { kind: 'blob' };
  const place = await findKey(context, hash);
  if (!place) return { kind: 'error', error: notSynced };
  const mimeType = mimeTypeForExtension(place.ext);
  if (!mimeType?.startsWith('video/')) return { kind: 'blob' };
  const signed = await context.cos.signedGetUrl(place.key, 300).catch(fetchFailed('签发素材直链失败：'));
  return { kind: 'remote', mimeType, ...signed };
}
