import { withTimeout } from '@/common/async';
import { drawJpeg, noCanvas, scaleToFit } from './drawing';
import { loadVideoMetadata } from './videos';

const timeoutMessage = '视频抽帧超时，请检查素材';

/** The picture that a video shows at that time, as a JPEG data URL. */
export async function extractFrameFromVideo(
  videoUrl: string,
  timeSeconds: number,
  timeoutMs = 15_000,
  maxSize = Infinity,
): Promise<string> {
  const video = document.createElement('video');
  video.muted = true;
  video.preload = 'auto';
  let release: (() => void) | undefined;
  try {
    release = await loadVideoMetadata(video, videoUrl, 'video/mp4', { timeoutMs, timeoutMessage });
    await withTimeout(seek(video, timeSeconds), timeoutMs, timeoutMessage);
    if (!video.videoWidth || !video.videoHeight) throw new Error('无法读取视频尺寸，请检查素材');
    const scale = scaleToFit(video.videoWidth, video.videoHeight, maxSize);
    const frame = drawJpeg(video, video.videoWidth * scale, video.videoHeight * scale, 0.8);
    if (!frame) throw noCanvas();
    return frame;
  } finally {
    // Without this the browser goes on downloading.
    video.removeAttribute('src');
    video.load();
    release?.();
  }
}

function seek(video: HTMLVideoElement, timeSeconds: number): Promise<void> {
  return new Promise((resolve, reject) => {
    video.addEventListener('seeked', () => resolve(), { once: true });
    video.addEventListener('error', () => reject(new Error('视频加载失败')), { once: true });
    video.currentTime = timeSeconds;
  });
}
