import type { Size } from '@/canvas/model/records';
import { formatBytes } from '@/common/formatBytes';
import { isWebAddress } from '@/common/webAddress';
import { storedSize } from '@/models/media/hosting';
import { mediaUrlToBlob } from '@/models/media/loadMedia';
import { measureImageSize, measureVideoSize, needsBlobRead } from '@/models/media/probes';

/** Lengths in pixels. */
export interface MediaLimits {
  maxEdge?: number;
  minEdge?: number;
  minRatio?: number;
  maxRatio?: number;
  minPixels?: number;
  maxPixels?: number;
  maxBytes?: number;
}

/** Sizes that were rounded from an allowed ratio are allowed too. */
const ratioTolerance = 0.005;

/** `maxRatio` is that of the longer to the shorter edge. */
export function checkReferenceImageSize(limits: MediaLimits, size?: Size, bytes = 0): string | undefined {
  const { maxEdge = Infinity, minEdge = 0, maxRatio = Infinity, maxBytes = Infinity } = limits;
  if (size) {
    const { width, height } = size;
    const [shorter, longer] = [Math.min(width, height), Math.max(width, height)];
    const current = `当前 ${width}×${height}。`;
    if (longer > maxEdge) {
      const fitted = [width, height].map(edge => Math.round((edge * maxEdge) / longer)).join('×');
      return `最长边不能超过 ${maxEdge}px，${current}请选中该节点，用工具栏「尺寸」缩放到 ${fitted} 后再运行`;
    }
    if (shorter < minEdge) return `每边至少 ${minEdge}px，${current}请换一张更大的图`;
    if (longer / shorter > maxRatio + ratioTolerance) {
      return `宽高比需在 1:${maxRatio}~${maxRatio}:1 之间，${current}请裁剪到合规比例或换图`;
    }
  }
  if (bytes <= maxBytes) return undefined;
  const limit = formatBytes(maxBytes);
  return `文件不能超过 ${limit}，当前 ${formatBytes(bytes)}。请选中该节点，用工具栏「压缩」调低质量到 ${limit} 以内后再运行`;
}

const transcodeHint = '请选中该节点，用工具栏「转码」降低分辨率后再运行';
const upper = (limit: number) => (limit === Infinity ? '∞' : limit);

/** The ratios are those of width to height. */
export function checkReferenceVideoSize(limits: MediaLimits, size?: Size, bytes = 0): string | undefined {
  const { minEdge = 1, maxEdge = Infinity, minRatio = 0, maxRatio = Infinity } = limits;
  const { minPixels = 0, maxPixels = Infinity, maxBytes = Infinity } = limits;
  if (size) {
    const { width, height } = size;
    const current = `当前 ${width}×${height}。`;
    if (Math.max(width, height) > maxEdge || Math.min(width, height) < minEdge) {
      return `宽高需在 ${minEdge}-${upper(maxEdge)}px 之间，${current}${transcodeHint}`;
    }
    if (width / height < minRatio - ratioTolerance || width / height > maxRatio + ratioTolerance) {
      return `宽高比（宽/高）需在 ${minRatio}~${upper(maxRatio)} 之间，${current}请裁剪到合规比例或换视频`;
    }
    if (width * height < minPixels || width * height > maxPixels) {
      return `总像素（宽×高）需在 ${minPixels}-${upper(maxPixels)} 之间，${current}${transcodeHint}`;
    }
  }
  if (bytes <= maxBytes) return undefined;
  return `文件不能超过 ${formatBytes(maxBytes)}，当前 ${formatBytes(bytes)}。${transcodeHint}`;
}

interface MediaProbes {
  imageDims(url: string): Promise<Size | undefined>;
  videoDims(url: string): Promise<Size | undefined>;
  bytes(url: string): Promise<number | undefined>;
}

const pageProbes: MediaProbes = {
  imageDims: url => measureImageSize(url),
  videoDims: url => measureVideoSize(url),
  async bytes(url) {
    if (isWebAddress(url)) return undefined;
    return needsBlobRead(url) ? storedSize(url) : (await mediaUrlToBlob(url)).size;
  },
};

/** Tells the user which tool mends an unfit reference. One that can't be measured is left to the upstream. */
export async function checkReferenceMedia(
  { image, video }: { image?: string; video?: string },
  { images, videos }: { images?: MediaLimits; videos?: MediaLimits },
  { imageDims, videoDims, bytes }: MediaProbes = pageProbes,
): Promise<string | undefined> {
  const measure = (url: string, dims: typeof imageDims) =>
    Promise.all([dims(url).catch(() => undefined), bytes(url).catch(() => undefined)]);
  const imageProblem =
    image && images && checkReferenceImageSize(images, ...(await measure(image, imageDims)));
  if (imageProblem) return imageProblem;
  return video && videos ? checkReferenceVideoSize(videos, ...(await measure(video, videoDims))) : undefined;
}
