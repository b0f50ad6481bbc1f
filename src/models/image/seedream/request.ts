import { maskSecrets } from '@/common/redact';
import { platformHost } from '@/platform/platformHost';
import { upstreamName } from '../../contract/upstreamName';
import { fitPicture } from '../../media/fitPicture';
import { base64ToImageUrl } from '../../media/imageText';
import { runMediaJob } from '../../media/runMediaJob';
import { errorIn } from '../../tasks/awaitOrder';
import { firstText } from '../../tasks/readFields';
import { TaskFailedError } from '../../tasks/taskFailedError';
import { shrinkImages, webImageBytes } from '../shrinkImages';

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

const megabyte = 1024 * 1024;
const largestReference = 30 * megabyte;
const maxPixels = 36_000_000;
/** A body of 64 MB holds 48 MB of files, and the words need some of it. */
const requestBytes = 45 * megabyte;

async function fitReference(given: Blob): Promise<Blob> {
  const [fitted] = await shrinkImages([await fitPicture(given, { maxPixels })], largestReference);
  if (fitted && fitted.size <= largestReference) return fitted;
  throw new Error('参考图超过官方 30MB 上限，请压缩后重试');
}

/** References as one request carries them: together they have to fit as well. */
export async function embedReferences(given: readonly Blob[]): Promise<string[]> {
  const limit = platformHost.kind === 'web' ? webImageBytes : requestBytes;
  const fitted = await shrinkImages(await Promise.all(given.map(fitReference)), limit);
  return Promise.all(fitted.map(picture => runMediaJob('dataUrl', picture)));
}

export function readSeedreamImageResult(reply: unknown): string {
  const url = firstText(reply, ['data.0.url']);
  if (url) return url;
  const base64 = firstText(reply, ['data.0.b64_json']);
  if (base64) return base64ToImageUrl(base64);
  const said = errorIn(reply) ?? firstText(reply, ['data.0.error.message', 'data.0.error.code']);
  if (said) {
    const code = firstText(reply, ['error.code', 'data.0.error.code']);
    throw Object.assign(new TaskFailedError(maskSecrets(said)), { code });
  }
  throw new Error(`Seedream 图片响应缺少 url/b64_json: ${JSON.stringify(reply).slice(0, 200)}`);
}
