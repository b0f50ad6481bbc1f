import type { Size } from '@/canvas/model/records';
import { extensionForMimeType, extensionOf } from '@/common/mediaTypes';
import { askMediaJob, canEditMedia } from '@/storage/media/hostJobs';
import type { ModelRequest } from '../../contract/generationParams';
import { referencesOf } from '../../contract/requestFields';
import { isGatewayAsset, needsHosting, storedSize } from '../../media/hosting';
import { mediaUrlToBlob } from '../../media/loadMedia';
import { type EdgeLimits, edgeProblem } from '../../media/mediaLimits';
import {
  measureImageSize,
  measureMediaDuration,
  measureVideoSize,
  probeMediaSeconds,
} from '../../media/probes';

/** Material that shows a real person goes through a review, which takes less than the models themselves do. */

const imageExtensions = ['jpeg', 'jpg', 'png', 'webp', 'bmp', 'tiff', 'tif', 'gif', 'heic', 'heif'];
const videoExtensions = ['mp4', 'mov'];
const edges = { minEdge: 300, maxEdge: 6000, maxRatio: 2.5 };
const minPixels = 409_600;
const maxPixels = 927_408;
/** 720p, in any shape. */
const fittedPixels = 1280 * 720;
const megabyte = 1024 * 1024;

/** The format that an address names; nothing when it names none. */
function formatOf(url: string): string | undefined {
  if (url.startsWith('blob:')) return undefined;
  const mimeType = /^data:([^;,]+)/i.exec(url)?.[1];
  if (mimeType) return extensionForMimeType(mimeType) ?? mimeType.split('/')[1]?.toLowerCase();
  return extensionOf(url) || undefined;
}

export function checkRealPersonMediaFormat(
  url: string,
  allowed: readonly string[],
  kindLabel: string,
  listText: string,
): void {
  const format = formatOf(url);
  if (format && !allowed.includes(format)) {
    throw new Error(`真人素材${kindLabel}仅支持 ${listText} 格式，当前: ${format}`);
  }
}

function checkEdges(size: Size | undefined, label: string, limits: EdgeLimits = edges): void {
  const problem = size && edgeProblem(`真人素材${label}`, size, limits);
  if (problem) throw new Error(problem);
}

/**
 * The size of a local medium. One on the web would have to be downloaded for that, and the review measures it anyway.
 */
async function measureLocalBytes(url: string): Promise<number | undefined> {
  if (!needsHosting(url)) return undefined;
  return (await storedSize(url)) || (await mediaUrlToBlob(url)).size;
}

const pixelsOf = ({ width, height }: Size) => width * height;

/** A large film of this machine is made smaller on its way to the review, as pictures are. */
const isFitted = (url: string, size: Size): boolean =>
  pixelsOf(size) > maxPixels && needsHosting(url) && canEditMedia('trimVideo');

/** The film as the review takes it; nothing where it is so already. */
export async function fitReviewedFilm(url: string): Promise<Blob | undefined> {
  const size = await measureVideoSize(url).catch(() => undefined);
  if (!size || !isFitted(url, size)) return undefined;
  const endTime = await measureMediaDuration(url, 'video');
  const scale = Math.sqrt(fittedPixels / pixelsOf(size));
  const [width, height] = [size.width, size.height].map(edge => Math.round((edge * scale) / 2) * 2);
  const request = { videoUrl: url, startTime: 0, endTime, width, height };
  const { outputData } = await askMediaJob('trimVideo', () => request);
  return outputData && new Blob([outputData.slice()], { type: 'video/mp4' });
}

export interface RealPersonMedia {
  images: readonly string[];
  videos: readonly string[];
  skipVideoDurationCheck?: boolean;
  minVideoDurationSec?: number;
  maxVideoDurationSec?: number;
  measureImage?: (url: string) => Promise<Size>;
  measureVideo?: (url: string) => Promise<Size>;
  measureDuration?: (url: string, kind: 'video') => Promise<number | undefined>;
  measureBytes?: (url: string) => Promise<number | undefined>;
}

/** Refuses what the review would refuse, before anything is uploaded. What can't be measured is left to the review. */
export async function checkRealPersonMedia({
  images,
  videos,
  skipVideoDurationCheck = false,
  minVideoDurationSec: shortest = 2,
  maxVideoDurationSec: longest = 15,
  measureImage = measureImageSize,
  measureVideo = measureVideoSize,
  measureDuration = probeMediaSeconds,
  measureBytes = measureLocalBytes,
}: RealPersonMedia): Promise<void> {
  const known = <Value>(measuring: Promise<Value>) => measuring.catch(() => undefined);

  async function checkImage(url: string) {
    const size = await known(measureImage(url));
    // A local picture is converted to a format and size that the review takes.
    if (needsHosting(url)) return checkEdges(size, '图片', { ...edges, maxEdge: Infinity });
    checkRealPersonMediaFormat(url, imageExtensions, '图片', 'jpeg/png/webp/bmp/tiff/gif/heic/heif');
    checkEdges(size, '图片');
  }

  async function checkVideo(url: string) {
    checkRealPersonMediaFormat(url, videoExtensions, '视频', 'mp4/mov');
    const size = await known(measureVideo(url));
    const willFit = size !== undefined && isFitted(url, size);
    const bytes = willFit ? 0 : ((await known(measureBytes(url))) ?? 0);
    if (bytes > 50 * megabyte) {
      throw new Error(`真人素材视频不能超过50M，当前${(bytes / megabyte).toFixed(1)}M`);
    }
    checkEdges(size, '视频', willFit ? { ...edges, maxEdge: Infinity } : edges);
    const pixels = size && pixelsOf(size);
    if (pixels && !willFit && (pixels < minPixels || pixels > maxPixels)) {
      const allowed = `${minPixels}-${maxPixels} 之间（约 480p~720p）`;
      const wayOut = pixels > maxPixels ? '，请先用「转码」改成 720p' : '';
      throw new Error(
        `真人素材视频总像素（宽×高）需在 ${allowed}，当前 ${size.width}×${size.height}${wayOut}`,
      );
    }
    const seconds = skipVideoDurationCheck ? undefined : await known(measureDuration(url, 'video'));
    if (seconds !== undefined && (seconds < shortest - 0.1 || seconds > longest + 0.1)) {
      throw new Error(`真人素材视频时长需在 ${shortest}-${longest} 秒之间，当前${seconds.toFixed(1)}s`);
    }
  }

  await Promise.all([...images.map(checkImage), ...videos.map(checkVideo)]);
}

/** The check for the material of a run. What the gateway has registered already was reviewed then. */
export function checkRealPersonRequest(request: ModelRequest): Promise<void> {
  const { images, videos } = referencesOf(request);
  const isNew = (url: string) => !isGatewayAsset(url);
  const { taskType } = request;
  return checkRealPersonMedia({
    images: images.filter(isNew),
    videos: videos.filter(isNew),
    // These two tasks have limits of their own for the length of videos.
    skipVideoDurationCheck: taskType === 'MULTIMODAL' || taskType === 'VIDEO_EDIT',
    ...(taskType === 'VIDEO_EXTEND' && { minVideoDurationSec: 4, maxVideoDurationSec: 30 }),
  });
}
