/*
 * Prepares and posts the multipart form of an image edit. Addresses are loaded into blobs, scaled
 * down to a byte budget where the caller asks for it, and turned into named files with their bytes
 * in memory. The post then goes through the desktop host or from the page, and both ways end in
 * the same response shape.
 */
import type { MultipartFile, ProxyMultipart } from '@/common/bridge/gatewayApi';
import { platformHost } from '@/platform/platformHost';
import { loadMediaBlob, loadModelPicture } from '../../media/loadMedia';
import { makeTransportError } from '../../transport/errors';
import { sendFromPage, type TransportResponse } from '../../transport/sendRequest';
import { shrinkImages, webImageBytes } from '../shrinkImages';

interface EditImages {
  images: Blob[];
  mask?: Blob;
}

export async function loadEditImages(urls: readonly string[], maskUrl?: string): Promise<EditImages> {
  // Results keep the order of the addresses, which matters because the first image is the one the
  // mask belongs to. One unreadable image rejects the whole load.
  const images = await Promise.all(
    urls.map(async url => {
      const image = await loadModelPicture(url);
      // Only 20 characters are quoted, since a data URL holds the entire picture.
      if (!image) throw new Error(`Unsupported image format: ${url.slice(0, 20)}... Please upload again.`);
      return image;
    }),
  );
  if (!maskUrl) return { images };
  const mask = await loadMediaBlob(maskUrl);
  if (!mask) throw new Error('遮罩图读取失败');
  return { images, mask };
}

/** A mask fits its image pixel by pixel, so neither of the two may be scaled. */
export async function fitForWeb({ images, mask }: EditImages): Promise<EditImages> {
  const [masked, ...others] = images;
  if (!mask || !masked) return { images: await shrinkImages(images) };
  // The unscaled pair is taken off the budget first and the other images share the rest. However
  // large the pair is, the others still get 1 MiB (1,048,576 bytes).
  const left = Math.max(1024 * 1024, webImageBytes - masked.size - mask.size);
  return { images: [masked, ...(await shrinkImages(others, left))], mask };
}

async function toFile(fieldName: string, name: string, image: Blob): Promise<MultipartFile> {
  const mimeType = image.type || 'image/png';
  // 'image/jpeg' gives 'jpg', 'image/webp' gives 'webp', and a type without a second part falls
  // back to 'png'.
  const extension = mimeType === 'image/jpeg' ? 'jpg' : mimeType.split('/')[1] || 'png';
  const buffer = new Uint8Array(await image.arrayBuffer());
  return { fieldName, fileName: `${name}.${extension}`, mimeType, buffer };
}

export function toFiles({ images, mask }: EditImages): Promise<MultipartFile[]> {
  return Promise.all([
    ...images.map((image, index) => toFile('image', `image_${index}`, image)),
    ...(mask ? [toFile('mask', 'mask', new Blob([mask], { type: 'image/png' }))] : []),
  ]);
}

function toForm({ fields = {}, files }: ProxyMultipart): FormData {
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) form.append(name, value);
  for (const { fieldName, fileName, mimeType, buffer } of files) {
    form.append(fieldName, new Blob([buffer as Uint8Array<ArrayBuffer>], { type: mimeType }), fileName);
  }
  return form;
}

/** Posts a form through the host where there is one. A reply of any status is an answer. */
export async function postForm(
  request: ProxyMultipart & { headers: Record<string, string> },
): Promise<TransportResponse> {
  const { apiProxyPostMultipart } = platformHost.http;
  if (platformHost.kind !== 'desktop' || !apiProxyPostMultipart) {
    const { url, headers } = request;
    return sendFromPage({ url, method: 'POST', headers, body: toForm(request), stage: 'submit' });
  }
  const answer = await apiProxyPostMultipart(request);
  const { statusCode = 200, data, headers = {}, error, code } = answer;
  // Only undefined data counts as no reply. An empty text is passed on as an answer, and an error
  // status is left for the caller to judge.
  if (data === undefined) throw makeTransportError('submit', error ?? 'empty proxy response', code);
  return { status: statusCode, statusText: '', text: data, headers };
}
