import { upstreamName } from '../../contract/upstreamName';
import { base64ToImageUrl } from '../../media/imageText';
import { runMediaJob } from '../../media/runMediaJob';
import { firstText } from '../../tasks/readFields';

/** The official form of a Seedream request, which the Ark platform and the maker's gateway share. */
export function buildSeedreamBody({
  model,
  prompt,
  size,
  images,
}: {
  model: string;
  prompt: string;
  size: string;
  images: readonly string[];
}) {
  return {
    model: upstreamName(model),
    prompt,
    size,
    response_format: 'url',
    watermark: false,
    ...(images.length > 0 && { image: images.length === 1 ? images[0] : images }),
  };
}

const maxReferenceBytes = 30 * 1024 * 1024;

export async function imageBlobToDataUrl(image: Blob): Promise<string> {
  if (image.size > maxReferenceBytes) throw new Error('参考图超过官方 30MB 上限，请压缩后重试');
  const type = image.type.toLowerCase() || 'image/png';
  return runMediaJob('dataUrl', image.type === type ? image : new Blob([image], { type }));
}

export function readSeedreamImageResult(reply: unknown): string {
  const url = firstText(reply, ['data.0.url']);
  if (url) return url;
  const base64 = firstText(reply, ['data.0.b64_json']);
  if (base64) return base64ToImageUrl(base64);
  throw new Error(`Seedream 图片响应缺少 url/b64_json: ${JSON.stringify(reply).slice(0, 200)}`);
}
