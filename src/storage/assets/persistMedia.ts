import { assetHashOf, toAssetUrl } from '@/common/assetUrl';
import type { MediaBytes } from '@/common/bridge/assetStoreApi';
import { isContentHash, sha256Hex } from '@/common/contentHash';
import { extensionForMimeType, extensionOf, mediaKindForExtension } from '@/common/mediaTypes';
import { readBytes } from '@/common/readBytes';
import { platformHost } from '@/platform/platformHost';
import { readAddressBlob } from '../media/assetBytes';
import { platformMedia } from '../media/platformMedia';

export type StoredMediaKind = 'image' | 'video' | 'audio';

export interface PersistedAsset {
  /** A content-addressed asset URL. */
  url: string;
  /** The file, where the host has one. */
  localPath?: string;
}

const defaultExtensions = { image: 'png', video: 'mp4', audio: 'mp3' } as const;

/**
 * An extension of media that the host knows: the name becomes part of a path, and a look-up by hash must find the
 * file again.
 */
function knownExtension(extension = ''): string | undefined {
  const kind = mediaKindForExtension(extension);
  return kind && kind in defaultExtensions ? extension.replace('jpeg', 'jpg') : undefined;
}

export function mediaExtensionForType(mimeType: string): string | undefined {
  return knownExtension(extensionForMimeType(mimeType));
}

/** The known extension of a file name, path or web address. */
export function mediaExtensionOf(name: string): string | undefined {
  return /^(data|blob):/.test(name) ? undefined : knownExtension(extensionOf(name));
}

/** Stores bytes under their hash: in the host's asset cache, or in the browser edition's media store. */
export async function storeAssetBytes(bytes: MediaBytes, extension: string): Promise<PersistedAsset> {
  const hash = await sha256Hex(bytes as BufferSource);
  const answer = await platformMedia().saveAssetCache?.({ buffer: bytes, hash, extension });
  if (!answer?.success) throw new Error(answer?.error || '资产缓存写入失败');
  if (answer.path && isContentHash(answer.path)) return { url: `asset://${answer.path}` };
  return { url: `asset://${hash}.${extension}`, ...(answer.path && { localPath: answer.path }) };
}

/** `source`, an address or a file name, tells the extension where the MIME type doesn't. */
export function persistMediaBytes(
  bytes: MediaBytes,
  kind: StoredMediaKind,
  mimeType: string,
  source = '',
): Promise<PersistedAsset> {
  const extension = mediaExtensionForType(mimeType) ?? mediaExtensionOf(source) ?? defaultExtensions[kind];
  return storeAssetBytes(bytes, extension);
}

/** Stores the medium behind any address and answers its asset URL. An asset URL stays as it is. */
export async function persistLibraryMedia(url: string, kind: StoredMediaKind): Promise<string> {
  if (url.startsWith('asset://')) return url;
  const blob = await readMedium(url);
  return (await persistMediaBytes(await readBytes(blob), kind, blob.type, url)).url;
}

/** Deletes the file of a content-addressed medium that nothing names any more. The browser edition counts uses by itself. */
export async function discardCachedMedium(url: string): Promise<void> {
  const { getAssetCacheDir, deleteAssetFile } = platformMedia();
  const { cacheDir } = (assetHashOf(url) && (await getAssetCacheDir?.())) || {};
  if (cacheDir) await deleteAssetFile?.(`${cacheDir}/${url.slice('asset://'.length)}`);
}

async function readMedium(url: string): Promise<Blob> {
  if (/^([A-Za-z]:[\\/]|\/)/.test(url)) {
    if (platformHost.kind === 'web') throw new Error('读取本地媒体需要桌面版应用');
    return readAddressBlob(toAssetUrl(url), '');
  }
  if (!/^(data:|blob:|https?:\/\/)/.test(url)) throw new Error(`不支持的媒体地址: ${url.slice(0, 40)}`);
  return readAddressBlob(url, '');
}
