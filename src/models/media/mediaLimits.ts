import type { Size } from '@/canvas/model/records';
import { extensionForMimeType, extensionOf } from '@/common/mediaTypes';
import { measureImageSize, measureVideoSize, probeFrameRate, probeMediaSeconds } from './probes';
import type { UploadKind } from './uploadService';

export interface EdgeLimits {
  minEdge?: number;
  maxEdge?: number;
  /** The largest ratio of the longer to the shorter edge. */
  maxRatio?: number;
}

/** The reason why an upstream refuses a picture's size; nothing when the size is fine. */
export function edgeProblem(
  label: string,
  { width, height }: Size,
  { minEdge = 0, maxEdge = Infinity, maxRatio = Infinity }: EdgeLimits,
): string | undefined {
  const [shorter, longer] = width < height ? [width, height] : [height, width];
  const current = `当前 ${width}×${height}`;
  if (shorter < minEdge || longer > maxEdge) {
    const allowed = maxEdge === Infinity ? `不小于 ${minEdge}px` : `在 ${minEdge}–${maxEdge}px 之间`;
    return `${label}尺寸每边需${allowed}，${current}`;
  }
  // Rounded sizes of an allowed ratio are allowed too.
  if (longer / shorter > maxRatio + 0.000001) {
    return `${label}宽高比需在 1:${maxRatio}~${maxRatio}:1 之间，${current}`;
  }
  return undefined;
}

function refuse(problem: string | undefined): void {
  if (problem) throw new Error(problem);
}

/** Refuses an image that the upstream would refuse, before anything is uploaded. */
export async function checkImageSize(url: string, label: string, limits: EdgeLimits): Promise<void> {
  refuse(edgeProblem(label, await measureImageSize(url), limits));
}

/** Refuses a video that the upstream would refuse. A video whose size can't be read is left to the upstream. */
export async function checkVideoSize(url: string, label: string, limits: EdgeLimits): Promise<void> {
  const size = await measureVideoSize(url).catch(() => undefined);
  if (size) refuse(edgeProblem(label, size, limits));
}

export interface MediaFacts {
  format?: string;
  sizeBytes?: number;
  width?: number;
  height?: number;
  durationSec?: number;
  framesPerSecond?: number;
}

interface ArkLimits {
  label: string;
  formats: readonly string[];
  maxMegabytes: number;
  edges?: EdgeLimits;
  pixels?: readonly [number, number];
  /** The longest depends on the model. */
  shortestSec?: number;
  framesPerSecond?: readonly [number, number];
}

const megabyte = 1024 * 1024;
const edges: EdgeLimits = { minEdge: 300, maxEdge: 6000, maxRatio: 2.5 };

/** The limits of the Ark platform, for its Seedance models and its virtual-portrait library. */
const arkLimits: Record<UploadKind, ArkLimits> = {
  image: {
    label: '图片',
    formats: ['jpg', 'png', 'webp', 'bmp', 'tiff', 'gif', 'heic'],
    maxMegabytes: 30,
    edges,
  },
  video: {
    label: '视频',
    formats: ['mp4', 'mov'],
    maxMegabytes: 200,
    edges,
    pixels: [407_696, 8_295_044],
    shortestSec: 2,
    framesPerSecond: [24, 60],
  },
  audio: { label: '音频', formats: ['wav', 'mp3'], maxMegabytes: 15, shortestSec: 2 },
};

/** The first limit that a medium breaks, as a text for the user. */
export function checkArkMediaLimits(
  kind: UploadKind,
  facts: MediaFacts,
  longestSec = 15,
): string | undefined {
  const { label, formats, maxMegabytes, edges, pixels, shortestSec, framesPerSecond } = arkLimits[kind];
  const { format, sizeBytes = 0, width, height, durationSec, framesPerSecond: rate } = facts;
  if (format && !formats.includes(format)) {
    return `${label}格式仅支持 ${formats.join('/').toUpperCase()}，当前为 ${format}`;
  }
  if (sizeBytes > maxMegabytes * megabyte) {
    return `${label}不能超过 ${maxMegabytes}MB，当前约 ${(sizeBytes / megabyte).toFixed(1)}MB`;
  }
  if (edges && width !== undefined && height !== undefined) {
    const problem = edgeProblem(label, { width, height }, edges);
    if (problem) return problem;
    const product = width * height;
    if (pixels && (product < pixels[0] || product > pixels[1])) {
      return `${label}总像素需在 ${pixels[0]}–${pixels[1]} 之间，当前 ${width}×${height}=${product}`;
    }
  }
  if (shortestSec && durationSec !== undefined && Number.isFinite(durationSec)) {
    if (durationSec < shortestSec - 0.1 || durationSec > longestSec + 0.1) {
      return `${label}时长需在 ${shortestSec}–${longestSec} 秒之间，当前约 ${durationSec.toFixed(1)} 秒`;
    }
  }
  // A little more or less is how files count, not what a camera was set to.
  if (framesPerSecond && rate && (rate < framesPerSecond[0] - 0.5 || rate > framesPerSecond[1] + 0.5)) {
    return `${label}帧率需在 ${framesPerSecond.join('–')} 之间，当前约 ${Math.round(rate)}`;
  }
  return undefined;
}

/** Functions that measure a medium. They answer nothing for an unreadable fact, which is left to the upstream. */
const pageMeasures = {
  measureDimensions: (url: string, kind: 'image' | 'video'): Promise<Size | undefined> =>
    (kind === 'image' ? measureImageSize(url) : measureVideoSize(url)).catch(() => undefined),
  measureDurationSec: probeMediaSeconds,
  measureFrameRate: (film: Blob) => probeFrameRate(film),
};

export async function validateArkMedia(
  url: string,
  blob: Blob,
  kind: UploadKind,
  { longestSec, ...measures }: Partial<typeof pageMeasures> & { longestSec?: number } = {},
): Promise<void> {
  const { measureDimensions, measureDurationSec, measureFrameRate } = { ...pageMeasures, ...measures };
  const [size, durationSec, framesPerSecond] = await Promise.all([
    kind === 'audio' ? undefined : measureDimensions(url, kind),
    kind === 'image' ? undefined : measureDurationSec(url, kind),
    kind === 'video' ? measureFrameRate(blob) : undefined,
  ]);
  const named = extensionForMimeType(blob.type);
  // "bin" stands for a type that nobody has named: the address may tell more.
  const extension = named && named !== 'bin' ? named : extensionOf(url) || undefined;
  refuse(
    checkArkMediaLimits(
      kind,
      {
        format: extension === 'jpeg' ? 'jpg' : extension,
        sizeBytes: blob.size,
        ...size,
        durationSec,
        framesPerSecond,
      },
      longestSec,
    ),
  );
}
