import { decodeAssetText, isAssetReference } from '@/common/assetUrl';
import { errorMessage, failedAt } from '@/common/errors';
import { base64DataUrlToBlob } from '@/common/localUrl';
import { extensionOf, mimeTypeForExtension } from '@/common/mediaTypes';
import { platformHost } from '@/platform/platformHost';
import { platformMedia } from '@/storage/media/platformMedia';
import type { OnPhase } from '../contract/generationParams';
import { compressBySize } from './compressImage';
import { endOfSound } from './endOfSound';
import { fitPicture, type PictureFit } from './fitPicture';
import { loadModelPicture, mediaUrlToBlob } from './loadMedia';
import { probeMediaSeconds } from './probes';
import { cosUploadService, type StoredFile, type UploadedObject, type UploadKind } from './uploadService';

/** An asset that a gateway has registered: its name for the upstream, no medium of this machine. */
export const isGatewayAsset = (url: string) => url.startsWith('asset://asset-');

/** Local media: an upstream can't fetch them itself. */
export const needsHosting = (url: string) =>
  /^(data|blob):/.test(url) || (isAssetReference(url) && !isGatewayAsset(url));

export interface HostingOptions {
  maxBytes?: number;
  /** The user's text about a larger file. */
  oversizeMessage?: string;
  /** Makes large images smaller first. */
  compressImage?: boolean;
  /** A longer sound is cut, and only its end is sent. */
  longestSeconds?: number;
  /** The size and form in which the model takes pictures. */
  fit?: PictureFit;
  /** Another film in place of one of this machine that the model wouldn't take; nothing where it does. */
  fitFilm?(url: string): Promise<Blob | undefined>;
  /** For people to look at, not for a model to read: a GIF goes on moving. */
  isForPeople?: boolean;
  kind?: UploadKind;
  onPhase?: OnPhase;
}

const defaultTypes: Record<UploadKind, string> = {
  image: 'image/png',
  video: 'video/mp4',
  audio: 'audio/mpeg',
};

const typeAs = (kind: UploadKind | undefined, type: string) =>
  !kind || type.startsWith(`${kind}/`) ? type : defaultTypes[kind];

/** The bytes of an asset; 0 when they aren't known without reading it. */
export async function storedSize(url: string): Promise<number> {
  if (!isAssetReference(url)) return 0;
  const answer = await platformMedia()
    .statAssetFile?.(url)
    .catch(() => undefined);
  return (answer?.success && answer.size) || 0;
}

/** The file behind an address, for the host to read; nothing where only the page can, or its name doesn't say its type. */
function storedFile(address: string, size: number): StoredFile | undefined {
  const type = mimeTypeForExtension(extensionOf(address));
  const [name = ''] = decodeAssetText(address).split(/[\\/]/).slice(-1);
  return size > 0 && type && platformHost.capabilities.localFiles ? { address, name, type, size } : undefined;
}

/**
 * Makes references reachable for an upstream: uploads what is local and answers public addresses, in the given order.
 * Too large files fail before anything of theirs is read or sent.
 */
export async function hostReferenceMedia(
  urls: readonly string[],
  {
    maxBytes = Infinity,
    oversizeMessage,
    longestSeconds = Infinity,
    compressImage,
    fit,
    fitFilm,
    isForPeople,
    kind,
    onPhase,
  }: HostingOptions = {},
): Promise<string[]> {
  const total = urls.filter(needsHosting).length;
  let done = 0;
  if (total > 0) onPhase?.({ kind: 'upload', done, total });

  function checkSize(size: number) {
    if (size <= maxBytes) return;
    const megabytes = Math.round(maxBytes / 1024 / 1024);
    throw new Error(oversizeMessage ?? `参考素材不能超过 ${megabytes} MB，请压缩后重试`);
  }

  /** Tests a reference, and answers how to upload it. */
  async function prepare(url: string): Promise<() => Promise<UploadedObject>> {
    const options = { fileType: kind };
    if (longestSeconds < Infinity && ((await probeMediaSeconds(url, 'audio')) ?? 0) > longestSeconds) {
      const end = await endOfSound(await mediaUrlToBlob(url), longestSeconds);
      return () => cosUploadService.uploadFile(end, options);
    }
    const film = await fitFilm?.(url);
    if (film) return () => cosUploadService.uploadFile(film, options);
    const size = compressImage ? 0 : await storedSize(url);
    checkSize(size);
    const isReadByModel = kind === 'image' && !isForPeople;
    const stored = isReadByModel ? undefined : storedFile(url, size);
    if (stored) {
      return () => cosUploadService.uploadStored({ ...stored, type: typeAs(kind, stored.type) }, options);
    }
    const file = await mediaUrlToBlob(url);
    const whole = isReadByModel ? await fitPicture(file, fit) : file;
    const blob = compressImage ? await compressBySize(whole) : whole;
    checkSize(blob.size);
    return () => cosUploadService.uploadFile(new Blob([blob], { type: typeAs(kind, blob.type) }), options);
  }

  async function host(url: string): Promise<string> {
    if (!needsHosting(url)) return url;
    const upload = await prepare(url);
    try {
      const uploaded = await upload();
      onPhase?.({ kind: 'upload', done: ++done, total });
      return uploaded.url;
    } catch (cause) {
      const said = errorMessage(cause).replace(/^\[COS\] (上传失败: )?/, '');
      const status = Number(/HTTP (\d{3})/.exec(said)?.[1]) || undefined;
      const failure = failedAt('参考素材上传图床失败', status ? `HTTP ${status}` : said);
      throw Object.assign(failure, { cause, ...(status && { status }) });
    }
  }

  return Promise.all(urls.map(host));
}

export interface Uploader {
  uploadFile(file: File): Promise<{ url: string }>;
}

/** Uploads a data address; any other text comes back as it is. */
export async function uploadDataUrl(dataUrl: string, uploader: Uploader, name = 'image'): Promise<string> {
  if (!dataUrl.startsWith('data:')) return dataUrl;
  const [, mimeType, subtype] = /^data:([\w.+-]+\/([\w.-]+)[\w.+-]*);base64,/.exec(dataUrl) ?? [];
  if (!mimeType) throw new Error('无法解析 base64 图片格式');
  const file = new File([base64DataUrlToBlob(dataUrl)], `${name}.${subtype ?? 'png'}`, { type: mimeType });
  return (await uploader.uploadFile(file)).url;
}

/** Uploads the local items of a list, one after the other. One that can't be read stays as it is. */
export async function uploadReferenceList(
  list: readonly string[],
  uploader: Uploader,
  name = 'image',
): Promise<string[]> {
  const hosted: string[] = [];
  for (const [index, item] of list.entries()) {
    const itemName = `${name}_${index}`;
    const isFile = needsHosting(item);
    const file = isFile ? await loadModelPicture(item) : undefined;
    hosted.push(
      file
        ? (await uploader.uploadFile(new File([file], itemName, { type: file.type }))).url
        : await uploadDataUrl(item, uploader, itemName),
    );
  }
  return hosted;
}
