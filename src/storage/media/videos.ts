import { isAssetReference } from '@/common/assetUrl';
import { withTimeout } from '@/common/async';
import { isWebAddress } from '@/common/webAddress';
import { type LoanedUrl, lendObjectUrl, readAddressBlob } from './assetBytes';
import { resolveCanvasSafeUrl } from './streamUrl';

interface VideoSource extends LoanedUrl {
  crossOrigin?: 'anonymous';
  /** The address may fail where the bytes, read as a whole, still play. */
  canFallbackToBlob: boolean;
}

/** The whole file, in memory. */
export const readVideoBlob = (url: string, fallbackMimeType = 'video/mp4'): Promise<Blob> =>
  readAddressBlob(url, fallbackMimeType);

async function openVideoSource(address: string): Promise<VideoSource> {
  const { url } = await resolveCanvasSafeUrl(address);
  const isWeb = isWebAddress(url);
  return {
    url,
    revoke() {},
    crossOrigin: isWeb ? 'anonymous' : undefined,
    canFallbackToBlob: isWeb || isAssetReference(url),
  };
}

async function openVideoBlobSource(address: string, mimeType: string): Promise<VideoSource> {
  return { ...lendObjectUrl(await readVideoBlob(address, mimeType)), canFallbackToBlob: false };
}

function loadMetadata(video: HTMLVideoElement, { url, crossOrigin }: VideoSource, signal: AbortSignal) {
  return new Promise<void>((resolve, reject) => {
    video.addEventListener('loadedmetadata', () => resolve(), { signal });
    video.addEventListener(
      'error',
      () => reject(new Error(`视频加载失败${video.error ? `(code=${video.error.code})` : ''}`)),
      { signal },
    );
    if (crossOrigin) video.crossOrigin = crossOrigin;
    else video.removeAttribute('crossorigin');
    video.src = url;
    video.load();
  });
}

/**
 * Recordings name no length: an element finds it by looking for a place far behind the end, and knows it from then on. That
 * of a broadcast stays infinite.
 */
export async function findDuration(element: HTMLMediaElement, timeoutMs = 5000): Promise<void> {
  if (element.duration !== Number.POSITIVE_INFINITY) return;
  const shown = element.currentTime;
  for (const time of [Number.MAX_SAFE_INTEGER, shown]) {
    const listening = new AbortController();
    const arrival = new Promise(resolve => element.addEventListener('seeked', resolve, listening));
    element.currentTime = time;
    await withTimeout(arrival, timeoutMs, '').catch(() => {});
    listening.abort();
  }
}

/**
 * Gives a video element its source and waits for the metadata. The address is streamed; only when that fails is the
 * whole file read into memory. Answers how to release the source that the element now plays.
 */
export async function loadVideoMetadata(
  video: HTMLVideoElement,
  url: string,
  mimeType = 'video/mp4',
  { timeoutMs = 20_000, timeoutMessage = '读取视频信息超时' } = {},
): Promise<() => void> {
  async function attach(source: VideoSource) {
    const listening = new AbortController();
    try {
      await withTimeout(loadMetadata(video, source, listening.signal), timeoutMs, timeoutMessage);
      await findDuration(video, timeoutMs);
      return source.revoke;
    } catch (error) {
      source.revoke();
      throw error;
    } finally {
      listening.abort();
    }
  }

  const source = await openVideoSource(url);
  try {
    return await attach(source);
  } catch (error) {
    if (!source.canFallbackToBlob) throw error;
  }
  const opening = openVideoBlobSource(url, mimeType);
  return attach(await withTimeout(opening, timeoutMs, timeoutMessage, late => late.revoke()));
}
