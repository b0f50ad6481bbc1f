/*
 * Measures films and takes pictures from them with a video element, for use where the host's media
 * program isn't available. The bridge opens its frame grabber at the first picture, reuses it for
 * the following ones and drops it after a failure or at cleanup. Scene scores and sound are
 * answered with null. measureFilm stands apart from the bridge's state, so the host's bridge can
 * use it as well.
 */
import { isAssetReference } from '@/common/assetUrl';
import { platformHost } from '@/platform/platformHost';
import { createVideoFrameGrabber, type VideoFrameGrabber } from '@/storage/media/frameGrabber';
import { resolveCanvasSafeUrl } from '@/storage/media/streamUrl';
import { loadVideoMetadata } from '@/storage/media/videos';
import { checkCancelled, isReverseError, PromptReverseError } from '../asking/reverseError';
import type { CreateMediaBridge, ExtractedFrame } from './bridge';
import { normaliseDuration, unreadableFilm } from './parseProbe';

/** Fails for a film that can't be read. */
export async function measureFilm(address: string) {
  const { url } = await resolveCanvasSafeUrl(address);
  // An asset reference can only be opened with access to local files, so it gets its own message
  // before a player tries in vain.
  if (isAssetReference(url) && !platformHost.capabilities.localFiles)
    throw new PromptReverseError('MEDIA_READ_FAILED', '视频素材还没同步到这台设备，稍后再试。');
  const video = Object.assign(document.createElement('video'), { muted: true, preload: 'metadata' });
  const release = await loadVideoMetadata(video, address);
  // Read before the source is removed, since the reset below clears these values. An unknown or
  // endless duration becomes a length of 0.
  const { duration, videoWidth: width, videoHeight: height } = video;
  video.removeAttribute('src');
  video.load();
  release();
  return { durationMs: normaliseDuration(Math.round(duration * 1000)), width, height };
}

/** Opens a film with a hidden player, which can neither find cuts nor extract the sound. */
export const createPlayerBridge: CreateMediaBridge = ({ videoUrl, signal }) => {
  // Holds the promise and not the grabber, so that calls arriving while it opens share the same
  // player.
  let opening: Promise<VideoFrameGrabber> | undefined;
  let isClosed = false;

  function closeGrabber() {
    const closing = opening;
    // Forgotten at once, without waiting for the closing, so the next picture can open a new
    // player. One that is still opening is closed when it is ready, and errors in doing so are
    // ignored.
    opening = undefined;
    void closing?.then(grabber => grabber.close()).catch(() => {});
  }

  function openGrabber(): Promise<VideoFrameGrabber> {
    if (isClosed) throw new PromptReverseError('TASK_CANCELLED', '已取消');
    opening ??= createVideoFrameGrabber(videoUrl);
    return opening;
  }

  async function grab(tsMs: number, maxWidth: number) {
    try {
      const grabber = await openGrabber();
      return await grabber.grab({ at: tsMs / 1000 }, { maxWidth, mime: 'image/jpeg', quality: 0.82 });
    } catch (error) {
      // A player that has failed once mostly fails again, so the next frame gets a new one.
      closeGrabber();
      throw error;
    }
  }

  return {
    async probe() {
      checkCancelled(signal);
      const film = await measureFilm(videoUrl).catch(error => {
        // An error that already carries this code keeps its more precise message; others are
        // wrapped, with the original as their cause.
        throw isReverseError(error, 'MEDIA_READ_FAILED') ? error : unreadableFilm(error);
      });
      // Rounding and the fallback in normaliseDuration can give 0, and a film with sound alone has
      // no size; neither can be analysed.
      if (!film.durationMs || !film.width || !film.height) throw unreadableFilm();
      return { ...film, rotation: 0, hasAudio: null, videoCodec: '', audioCodec: '' };
    },
    async sceneScoresOutput() {
      checkCancelled(signal);
      return null;
    },
    async extractFrames(timesMs, { scaleMax, onProgress }) {
      const frames: ExtractedFrame[] = [];
      for (const [index, tsMs] of timesMs.entries()) {
        // Cancelling does nothing in this bridge, so this check before each picture is what ends
        // an aborted run.
        checkCancelled(signal);
        const { frameData: dataUrl, imageWidth: width, imageHeight: height } = await grab(tsMs, scaleMax);
        frames.push({ index, tsMs, dataUrl, width, height });
        onProgress?.(index + 1, timesMs.length);
      }
      return frames;
    },
    async extractAudio() {
      checkCancelled(signal);
      return null;
    },
    async cancel() {},
    async cleanup() {
      // Set before closing, as a later picture would otherwise open a new player that nobody
      // closes.
      isClosed = true;
      closeGrabber();
    },
  };
};
