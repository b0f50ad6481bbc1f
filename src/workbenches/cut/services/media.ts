import type { FetchedMedia, HostMediaKind } from '@/common/cutBridge/methods';
import { withFileExtension } from '@/common/fileName';
import { createLog } from '@/common/log';
import { mimeTypeForExtension } from '@/common/mediaTypes';
import { platformHost } from '@/platform/platformHost';
import { mediaExtensionForType, mediaExtensionOf } from '@/storage/assets/persistMedia';
import { drawJpeg, scaleToFit } from '@/storage/media/drawing';
import { canvasSafeImageSource, type DecodedImage } from '@/storage/media/images';

const log = createLog('hostCanvas');

export const thumbnailsAtOnce = 4;
export const thumbnailEdge = 240;

/** A file crosses to the page in one piece of memory. */
const largestFetch = 1.5 * 1024 ** 3;

const usualExtensions = { image: 'png', video: 'mp4', audio: 'mp3' };

export interface MediaReaders {
  /** Nothing when the size isn't known before reading. */
  statSize(url: string): Promise<number | undefined>;
  readBytes(url: string): Promise<Blob | undefined>;
}

/** The file behind an address, as the page imports it. */
export async function fetchMedia(
  { url, name, kind }: { url: string; name: string; kind: HostMediaKind },
  { statSize, readBytes }: MediaReaders,
): Promise<FetchedMedia> {
  const refuseLarge = (size = 0) => {
    if (size > largestFetch) throw new Error(`「${name}」超过 1.5 GB，请改从本机导入`);
  };
  refuseLarge(await statSize(url));
  const blob = await readBytes(url);
  if (!blob) throw new Error(`素材读取失败：${name}（文件可能已被清理）`);
  refuseLarge(blob.size);
  const extension = mediaExtensionForType(blob.type) ?? mediaExtensionOf(url) ?? usualExtensions[kind];
  // Many servers call every file an octet stream, and the page imports by type.
  const isTyped = /^(image|video|audio)\//.test(blob.type);
  return {
    bytes: await blob.arrayBuffer(),
    mimeType: isTyped ? blob.type : (mimeTypeForExtension(extension) ?? `${kind}/${extension}`),
    filename: withFileExtension(name, extension),
  };
}

export async function makeCanvasThumbnail(source: string): Promise<string | undefined> {
  let picture: DecodedImage | undefined;
  try {
    picture = await canvasSafeImageSource(source);
    const { width, height } = picture;
    const scale = scaleToFit(width, height, thumbnailEdge);
    return width && height ? drawJpeg(picture.source, width * scale, height * scale, 0.75) : undefined;
  } catch (error) {
    log.warn('缩略图生成失败，该条回落到类型图标', error);
    return undefined;
  } finally {
    picture?.release();
  }
}

/** The host reads a film's frame; the browser edition has no one to ask. */
export const extractVideoThumbnail =
  platformHost.kind === 'desktop'
    ? (path: string) => platformHost.process.extractVideoThumbnail(path)
    : undefined;
