import { createSerialQueue, withTimeout } from '@/common/async';
import { scaleToFit } from './drawing';
import { encodeCanvas } from './pixels/encodeCanvas';
import { loadVideoMetadata } from './videos';

export type FrameTarget = 'first' | 'last' | { at: number };

export interface GrabOptions {
  maxWidth?: number;
  maxEdge?: number;
  mime?: string;
  quality?: number;
}

export interface GrabbedFrame {
  /** A data URL. */
  frameData: string;
  timestamp: number;
  /** The video's width. */
  width: number;
  height: number;
  durationSec: number;
  /** The width of the picture in `frameData`. */
  imageWidth: number;
  imageHeight: number;
}

export interface StripOptions {
  /** The width of each picture, in pixels. */
  width?: number;
  /** The piece of the video that the strip shows, in seconds; the whole without them. */
  from?: number;
  to?: number;
  /** Stops between two pictures. */
  signal?: AbortSignal;
  /** Each picture as soon as it is drawn. */
  onFrame?(picture: string, index: number): void;
}

export interface VideoFrameGrabber {
  /** 0 when the video doesn't say. */
  durationSec: number;
  grab(target: FrameTarget, options?: GrabOptions): Promise<GrabbedFrame>;
  /** `count` small pictures from the middles of equal slices, as JPEG data URLs. */
  strip(count: number, options?: StripOptions): Promise<string[]>;
  /** Frees the decoder. */
  close(): void;
}

const closedText = '抽帧器已关闭';

/** At its very end a video shows nothing, and some show nothing before they have been moved. */
const least = 0.001;

function timeOf(target: FrameTarget, duration: number): number {
  const last = Math.max(0, duration - 0.05);
  if (typeof target === 'string') return target === 'last' ? last : least;
  const asked = Number.isFinite(target.at) ? Math.max(least, target.at) : least;
  return duration > 0 ? Math.min(asked, last) : asked;
}

interface Patience {
  timeoutMs: number;
  timeoutMessage: string;
}

async function seek(video: HTMLVideoElement, time: number, patience?: Patience): Promise<void> {
  const listening = new AbortController();
  const arrival = new Promise<void>((resolve, reject) => {
    const on = (event: string, listener: () => void) => video.addEventListener(event, listener, listening);
    function check() {
      const hasFrame = !video.seeking && video.readyState >= video.HAVE_CURRENT_DATA;
      if (hasFrame && Math.abs(video.currentTime - time) <= 0.5) resolve();
    }
    for (const event of ['seeked', 'loadeddata', 'canplay']) on(event, check);
    on('error', () => reject(new Error('视频加载失败')));
    on('emptied', () => reject(new Error(closedText)));
    video.currentTime = time;
    check();
  });
  const { timeoutMs = 10_000, timeoutMessage = '抽帧超时' } = patience ?? {};
  await withTimeout(arrival, timeoutMs, timeoutMessage).finally(() => listening.abort());
}

/** The picture that a player shows now. Fails for a film of the web that doesn't give its pixels away. */
export async function drawFrame(
  video: HTMLVideoElement,
  { maxWidth, maxEdge = Infinity, mime = 'image/png', quality }: GrabOptions = {},
) {
  const { videoWidth: width, videoHeight: height } = video;
  if (!width || !height) throw new Error('未能解出视频画面');
  const scale = maxWidth ? Math.min(1, maxWidth / width) : scaleToFit(width, height, maxEdge);
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(width * scale));
  canvas.height = Math.max(1, Math.round(height * scale));
  const context = canvas.getContext('2d');
  if (!context) throw new Error('画布不可用');
  context.drawImage(video, 0, 0, canvas.width, canvas.height);
  return {
    frameData: await encodeCanvas(canvas, mime, quality),
    width,
    height,
    imageWidth: canvas.width,
    imageHeight: canvas.height,
  };
}

/** A hidden player that draws frames of one video, for one caller at a time. Each step may take `patience`. */
export async function createVideoFrameGrabber(
  videoUrl: string,
  patience?: Patience,
): Promise<VideoFrameGrabber> {
  if (!videoUrl) throw new Error('缺少视频地址');
  const video = Object.assign(document.createElement('video'), {
    muted: true,
    playsInline: true,
    preload: 'auto',
  });
  const enqueue = createSerialQueue<HTMLVideoElement>();
  let release: (() => void) | undefined;
  let isClosed = false;

  function close() {
    if (isClosed) return;
    isClosed = true;
    video.removeAttribute('src');
    video.load();
    release?.();
  }

  const readDuration = () => (Number.isFinite(video.duration) ? video.duration : 0);

  async function grab(target: FrameTarget, options: GrabOptions): Promise<GrabbedFrame> {
    if (isClosed) throw new Error(closedText);
    const durationSec = readDuration();
    await seek(video, timeOf(target, durationSec), patience);
    const timestamp = video.currentTime;
    return { ...(await drawFrame(video, options)), timestamp, durationSec };
  }

  async function strip(count: number, { width = 80, signal, onFrame, ...piece }: StripOptions = {}) {
    const { from = 0, to = readDuration() } = piece;
    const pictures: string[] = [];
    for (let index = 0; index < count; index++) {
      signal?.throwIfAborted();
      const at = from + ((to - from) * (index + 0.5)) / count;
      const options = { maxWidth: width, mime: 'image/jpeg', quality: 0.6 };
      const { frameData } = await enqueue(video, () => grab({ at }, options));
      signal?.throwIfAborted();
      pictures.push(frameData);
      onFrame?.(frameData, index);
    }
    return pictures;
  }

  try {
    release = await loadVideoMetadata(video, videoUrl, 'video/mp4', patience);
  } catch (error) {
    close();
    throw error;
  }
  return {
    durationSec: readDuration(),
    grab: (target, options = {}) => enqueue(video, () => grab(target, options)),
    strip,
    close,
  };
}

export async function grabVideoFrame(
  videoUrl: string,
  target: FrameTarget,
  options?: GrabOptions,
): Promise<GrabbedFrame> {
  const grabber = await createVideoFrameGrabber(videoUrl);
  return grabber.grab(target, options).finally(grabber.close);
}
