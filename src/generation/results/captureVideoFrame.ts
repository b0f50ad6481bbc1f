import { lendObjectUrl } from '@/storage/media/assetBytes';
import { createVideoFrameGrabber } from '@/storage/media/frameGrabber';

const defaults = {
  quality: 0.82,
  mimeType: 'image/jpeg',
  /** Seconds. Many clips begin with a black frame. */
  fallbackSeekTime: 0.1,
  /** The share of the duration after which the frame is taken. */
  seekFactor: 0.05,
  maxSeekTime: 1,
  maxDimension: 800,
};

const patience = { timeoutMs: 8000, timeoutMessage: '视频封面抽帧超时' };

/** An early frame of a video as a data URL, for its cover. Null when there is none to be had. */
export async function captureVideoFrame(
  source: string | Blob,
  options: Partial<typeof defaults> = {},
): Promise<string | null> {
  const { quality, mimeType: mime, maxDimension: maxEdge, ...seeking } = { ...defaults, ...options };
  const { fallbackSeekTime, seekFactor, maxSeekTime } = seeking;
  const { url, revoke } = typeof source === 'string' ? { url: source, revoke() {} } : lendObjectUrl(source);
  try {
    const grabber = await createVideoFrameGrabber(url, patience);
    const at = Math.min(Math.max(grabber.durationSec * seekFactor, fallbackSeekTime), maxSeekTime);
    return (await grabber.grab({ at }, { quality, mime, maxEdge }).finally(grabber.close)).frameData;
  } catch {
    return null;
  } finally {
    revoke();
  }
}
