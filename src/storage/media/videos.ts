import { isAssetReference } from '@/common/assetUrl';
import { withTimeout } from '@/common/async';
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
  const isWeb = /^https?:/.test(url);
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
