import { createVideoFrameGrabber } from './frameGrabber';

/** The picture that a video shows at that time, as a JPEG data URL. */
export async function extractFrameFromVideo(
  videoUrl: string,
  timeSeconds: number,
  timeoutMs = 15_000,
  maxSize = Infinity,
): Promise<string> {
  const patience = { timeoutMs, timeoutMessage: '视频抽帧超时，请检查素材' };
  const grabber = await createVideoFrameGrabber(videoUrl, patience);
  const options = { mime: 'image/jpeg', quality: 0.8, maxEdge: maxSize };
  const { frameData } = await grabber.grab({ at: timeSeconds }, options).finally(grabber.close);
  return frameData;
}
