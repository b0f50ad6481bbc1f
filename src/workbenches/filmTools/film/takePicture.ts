import { toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { drawFrame, grabVideoFrame } from '@/storage/media/frameGrabber';

/** The picture that the player shows, at the film's own size, as a PNG data URL. */
export async function takePicture(video: HTMLVideoElement, videoUrl: string): Promise<string> {
  const { currentTime } = video;
  const { frameData } = await drawFrame(video).catch(error => {
    // The web lets a page play films whose pixels it may not read.
    if (error instanceof DOMException)
      return grabVideoFrame(toDisplayMediaUrl(videoUrl), { at: currentTime });
    throw error;
  });
  return frameData;
}
