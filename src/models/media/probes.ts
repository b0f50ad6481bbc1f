import type { Size } from '@/canvas/model/records';
import { isAssetReference } from '@/common/assetUrl';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { isWebAddress } from '@/common/webAddress';
import { platformHost } from '@/platform/platformHost';
import { mediaUrlToBlob } from './loadMedia';
import { type PlayableKind, probeElement, withWholeFile } from './probeElement';

const durationLog = createLog('mediaDuration');
const sizeLog = createLog('mediaConstraints');

const kindNames = { video: '视频', audio: '音频' } as const;

/** How long the direct read of a local file may take before the whole file is read instead. */
const directReadMs = 8000;
const defaultTimeoutMs = 15_000;

/** Recordings name no length: the element finds it by looking for a place far behind the end. */
function readDuration(element: HTMLMediaElement): number | undefined {
  if (Number.isFinite(element.duration)) return element.duration;
  if (element.readyState > 0 && element.currentTime === 0) element.currentTime = Number.MAX_SAFE_INTEGER;
  return undefined;
}

export function loadMediaDuration(url: string, kind: PlayableKind, timeoutMs: number): Promise<number> {
  const name = kindNames[kind];
  return probeElement(url, {
    kind,
    timeoutMs,
    failureText: `无法加载${name}素材`,
    timeoutText: `读取${name}时长超时`,
    read: readDuration,
  });
}

function readVideoSize({ videoWidth: width, videoHeight: height }: HTMLVideoElement): Size | undefined {
  return width > 0 && height > 0 ? { width, height } : undefined;
}

export function loadVideoSize(url: string, timeoutMs: number): Promise<Size> {
  return probeElement(url, {
    kind: 'video',
    timeoutMs,
    failureText: '无法加载视频素材',
    timeoutText: '读取视频尺寸超时',
    read: readVideoSize,
  });
}

const isBrowserEdition = () => platformHost.kind === 'web';

/** The seconds of a video or audio. A local file is read piece by piece, and as a whole only when that fails. */
export async function measureMediaDuration(
  url: string,
  kind: PlayableKind,
  {
    timeoutMs = defaultTimeoutMs,
    load = loadMediaDuration,
    isWeb = isBrowserEdition(),
    toBlob = mediaUrlToBlob,
  } = {},
): Promise<number> {
  if (isWebAddress(url)) return load(url, kind, timeoutMs);
  if (isAssetReference(url) && !isWeb) {
    let reason: string;
    try {
      const seconds = await load(url, kind, Math.min(directReadMs, timeoutMs));
      if (Number.isFinite(seconds) && seconds > 0) return seconds;
      reason = `duration=${seconds}`;
    } catch (error) {
      reason = errorMessage(error);
    }
    durationLog.warn('asset 直读失败，退回整读', reason, url.slice(0, 120));
  }
  return withWholeFile(url, toBlob, whole => load(whole, kind, timeoutMs));
}

/** The seconds, or nothing when they can't be read. */
export function probeMediaSeconds(url: string, kind: PlayableKind): Promise<number | undefined> {
  return measureMediaDuration(url, kind).catch(() => undefined);
}

/** Whether a file for films holds a sound alone, as browsers and phones record voices. */
export async function isSoundAlone(film: Blob): Promise<boolean> {
  try {
    const { ALL_FORMATS, BlobSource, Input } = await import('mediabunny');
    const input = new Input({ formats: ALL_FORMATS, source: new BlobSource(film) });
    const [picture, sound] = [await input.getPrimaryVideoTrack(), await input.getPrimaryAudioTrack()];
    return sound !== null && picture === null;
  } catch {
    return false;
  }
}

/** The frames of each second, on average; nothing when they can't be counted. */
export async function probeFrameRate(film: Blob): Promise<number | undefined> {
  try {
    const { ALL_FORMATS, BlobSource, Input } = await import('mediabunny');
    const input = new Input({ formats: ALL_FORMATS, source: new BlobSource(film) });
    const track = await input.getPrimaryVideoTrack();
    return (await track?.computePacketStats(200))?.averagePacketRate;
  } catch {
    return undefined;
  }
}

/** The seconds of all videos together; nothing when one of them can't be read, since a part would bill too little. */
export async function totalVideoSeconds(urls: readonly string[]): Promise<number | undefined> {
  const seconds = await Promise.all(urls.map(url => probeMediaSeconds(url, 'video')));
  return seconds.reduce<number | undefined>(
    (sum, one) => (sum === undefined || one === undefined ? undefined : sum + one),
    0,
  );
}

/** Elements of every edition load the other addresses by themselves. */
export const needsBlobRead = isAssetReference;

function loadImageSize(url: string, timeoutMs: number): Promise<Size> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    const timer = setTimeout(() => {
      image.src = '';
      reject(new Error('读取图片尺寸超时'));
    }, timeoutMs);
    image.onload = () => {
      clearTimeout(timer);
      resolve({ width: image.naturalWidth || image.width, height: image.naturalHeight || image.height });
    };
    image.onerror = () => {
      clearTimeout(timer);
      reject(new Error('无法加载图片素材'));
    };
    image.src = url;
  });
}

export function measureImageSize(url: string, timeoutMs = defaultTimeoutMs): Promise<Size> {
  if (!needsBlobRead(url)) return loadImageSize(url, timeoutMs);
  return withWholeFile(url, mediaUrlToBlob, whole => loadImageSize(whole, timeoutMs));
}

export async function measureVideoSize(url: string, timeoutMs = defaultTimeoutMs): Promise<Size> {
  if (!needsBlobRead(url)) return loadVideoSize(url, timeoutMs);
  if (!isBrowserEdition()) {
    try {
      return await loadVideoSize(url, Math.min(directReadMs, timeoutMs));
    } catch (error) {
      sizeLog.warn('asset 直读宽高失败，退回整读', errorMessage(error), url.slice(0, 120));
    }
  }
  return withWholeFile(url, mediaUrlToBlob, whole => loadVideoSize(whole, timeoutMs));
}
