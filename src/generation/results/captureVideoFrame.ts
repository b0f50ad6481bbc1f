import { isWebAddress } from '@/models/media/loadMedia';
import { lendObjectUrl } from '@/storage/media/assetBytes';
import { scaleToFit } from '@/storage/media/drawing';

const defaults = {
  quality: 0.82,
  mimeType: 'image/jpeg',
  /** Seconds. Many clips begin with a black frame. */
  fallbackSeekTime: 0.1,
  /** Of the duration. */
  seekFactor: 0.05,
  maxSeekTime: 1,
  maxDimension: 800,
};

type CaptureOptions = typeof defaults;

/** "tainted": the canvas refuses to show what came from another site. */
type Capture = { kind: 'data'; value: string } | { kind: 'tainted' | 'error' };

const timeoutMs = 8000;

/** Sites that don't let their videos be read. Asking them again would only download the video again. */
const closedOrigins = new Set<string>();

function drawFrame(video: HTMLVideoElement, { maxDimension, mimeType, quality }: CaptureOptions): Capture {
  const { videoWidth: width, videoHeight: height } = video;
  const canvas = document.createElement('canvas');
  const context = canvas.getContext('2d');
  if (!width || !height || !context) return { kind: 'error' };
  const scale = scaleToFit(width, height, maxDimension);
  canvas.width = Math.max(1, Math.round(width * scale));
  canvas.height = Math.max(1, Math.round(height * scale));
  try {
    context.drawImage(video, 0, 0, canvas.width, canvas.height);
    return { kind: 'data', value: canvas.toDataURL(mimeType, quality) };
  } catch (error) {
    return { kind: error instanceof DOMException && error.name === 'SecurityError' ? 'tainted' : 'error' };
  }
}

function seekTarget(duration: number, { seekFactor, fallbackSeekTime, maxSeekTime }: CaptureOptions): number {
  if (!Number.isFinite(duration) || duration <= 0) return fallbackSeekTime;
  return Math.min(Math.max(duration * seekFactor, fallbackSeekTime), maxSeekTime, duration);
}

async function grabVideoFrame(src: string, withCors: boolean, options: CaptureOptions): Promise<Capture> {
  const video = Object.assign(document.createElement('video'), {
    muted: true,
    playsInline: true,
    preload: 'metadata',
  });
  if (withCors) video.crossOrigin = 'anonymous';
  const listening = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const capture = await new Promise<Capture>(resolve => {
    const on = (event: string, listener: () => void) => video.addEventListener(event, listener, listening);
    const draw = () => resolve(drawFrame(video, options));
    const fail = () => resolve({ kind: 'error' });
    on('loadedmetadata', () => {
      video.currentTime = seekTarget(video.duration, options);
    });
    // A stream that can't seek shows its first frame.
    on('loadeddata', () => video.seeking || draw());
    on('seeked', draw);
    on('error', fail);
    timer = setTimeout(fail, timeoutMs);
    video.src = src;
  });
  clearTimeout(timer);
  listening.abort();
  // Without this the browser goes on downloading.
  video.removeAttribute('src');
  video.load();
  return capture;
}

/** An early frame of a video as a data URL, for its cover. Null when there is none to be had. */
export async function captureVideoFrame(
  source: string | Blob,
  given: Partial<CaptureOptions> = {},
): Promise<string | null> {
  const options = { ...defaults, ...given };
  const { url, revoke } = typeof source === 'string' ? { url: source, revoke() {} } : lendObjectUrl(source);
  try {
    const plain = await grabVideoFrame(url, false, options);
    if (plain.kind === 'data') return plain.value;
    if (plain.kind !== 'tainted' || !isWebAddress(url)) return null;
    const { origin } = new URL(url);
    if (closedOrigins.has(origin)) return null;
    const shared = await grabVideoFrame(url, true, options);
    if (shared.kind === 'data') return shared.value;
    closedOrigins.add(origin);
    return null;
  } finally {
    revoke();
  }
}
