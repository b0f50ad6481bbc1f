import { imageTypeOf } from '@/common/imageType';
import { createLog } from '@/common/log';
import { startsAs } from '@/common/startsAs';
import { fitOutputSize } from '@/storage/media/output/imagePlan';
import { renderImagePlan } from '@/storage/media/output/renderImagePlan';

const log = createLog('layerSplit');

/** The largest picture that the decomposition takes. */
const maxBaseBytes = 10 * 1024 * 1024;

/** The picture's real format, known by its first bytes: labels may be wrong. */
export const sniffImageMime = (bytes: Uint8Array): string | undefined =>
  ['II*\0', 'MM\0*'].some(start => startsAs(bytes, start)) ? 'image/tiff' : imageTypeOf(bytes)?.mimeType;

const edges = [4096, 3072, 2048, 1536, 1024];

/** The picture as a PNG or JPEG of at most this size. Every size is tried as a PNG before the first JPEG. */
export async function reencodeUnderByteCap(
  picture: Blob,
  { maxBytes = maxBaseBytes, preferPng }: { maxBytes?: number; preferPng: boolean },
): Promise<Blob> {
  let smallest: Blob | undefined;
  for (const type of preferPng ? ['image/png', 'image/jpeg'] : ['image/jpeg']) {
    let longest = Number.POSITIVE_INFINITY;
    for (const edge of edges) {
      // The picture's own size was tried first, if that is smaller.
      if (longest <= edge) continue;
      const encoded = await renderImagePlan(picture, {
        plan(info) {
          longest = Math.min(longest, edge, Math.max(info.width, info.height));
          const { width, height } = fitOutputSize(info.width, info.height, longest);
          const matrix = { a: width / info.width, d: height / info.height };
          const isJpeg = type === 'image/jpeg';
          return { width, height, matrix, type, quality: 0.92, ...(isJpeg && { background: '#ffffff' }) };
        },
      });
      if (encoded.size === 0) continue;
      smallest = encoded;
      if (encoded.size > maxBytes) continue;
      log.info(`底图重编码：最长边 ${longest} → ${type}（${megabytes(encoded.size)}MB）`);
      return encoded;
    }
  }
  if (!smallest) throw new Error('图片编码失败');
  return smallest;
}

const megabytes = (bytes: number) => (bytes / 1024 / 1024).toFixed(1);

/** Whether a picture may have transparent parts, which a JPEG would lose. */
const prefersPng = (type: string | undefined, head: Uint8Array) =>
  !['image/jpeg', 'image/bmp', 'image/tiff'].includes(type ?? '') && !startsAs(head, 'RIFF????WEBPVP8 ');

export interface BaseImage {
  picture: Blob;
  isReencoded: boolean;
}

/** The picture as the decomposition takes it: a PNG or JPEG, rightly labelled and not too large. */
export async function prepareBaseImage(picture: Blob, reencode = reencodeUnderByteCap): Promise<BaseImage> {
  const head = new Uint8Array(await picture.slice(0, 24).arrayBuffer());
  const type = sniffImageMime(head);
  const isTaken = type === 'image/png' || type === 'image/jpeg';
  if (isTaken && picture.size <= maxBaseBytes) {
    if (picture.type === type) return { picture, isReencoded: false };
    log.info(`底图 MIME 按真实字节纠正：${picture.type} → ${type}`);
    return { picture: new Blob([picture], { type }), isReencoded: false };
  }
  const reason = isTaken
    ? `底图 ${megabytes(picture.size)}MB，超官方 10MB 上限`
    : type
      ? `方舟这条能力不收 ${type}，只收 PNG/JPEG`
      : `方舟不收的图片格式（标签 ${picture.type || '未知'}）`;
  log.warn(`底图需重编码后再发：${reason}`);
  return { picture: await reencode(picture, { preferPng: prefersPng(type, head) }), isReencoded: true };
}
