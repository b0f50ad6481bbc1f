import type { Input, InputVideoTrack } from 'mediabunny';
import { loadImageElement } from '@/common/loadImageElement';
import { nearestFrameRate } from '../../model/frames';
import { loadMediaLibrary, openMediaInput } from '../mediaInput';
import { openSoundSource } from '../sound/soundSource';
import { assumeColours } from '../video/assumeColours';

const THUMBNAIL_MAX_SIDE = 480;
const THUMBNAIL_SECONDS = 1;

interface ThumbnailSource {
  width: number;
  height: number;
  draw(target: { context: CanvasRenderingContext2D; width: number; height: number }): void;
}

/** A data URL, since it is stored with the asset. */
export function renderThumbnail({ width, height, draw }: ThumbnailSource): string {
  const scale = Math.min(1, THUMBNAIL_MAX_SIDE / Math.max(width, height));
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(width * scale));
  canvas.height = Math.max(1, Math.round(height * scale));
  const context = canvas.getContext('2d');
  if (!context) throw new Error('无法渲染图片');
  context.imageSmoothingQuality = 'high';
  draw({ context, width: canvas.width, height: canvas.height });
  return canvas.toDataURL('image/webp', 0.8);
}

export async function probeImageFile({ imageFile }: { imageFile: Blob }) {
  const url = URL.createObjectURL(imageFile);
  try {
    const image = await loadImageElement(url).catch(cause => {
      throw new Error('无法加载图片', { cause });
    });
    const size = { width: image.naturalWidth, height: image.naturalHeight };
    // Drawing the element would decode a panorama on the page's own thread. A vector picture has no other way.
    const bitmap = await createImageBitmap(imageFile).catch(() => undefined);
    const thumbnailUrl = renderThumbnail({
      ...size,
      draw: ({ context, width, height }) => context.drawImage(bitmap ?? image, 0, 0, width, height),
    });
    bitmap?.close();
    return { thumbnailUrl, ...size };
  } finally {
    URL.revokeObjectURL(url);
  }
}

/** The library's own failures are in English, and tell a user nothing. */
async function readMediaFile<Result>(file: Blob, read: (input: Input) => Promise<Result>): Promise<Result> {
  const input = await openMediaInput(file);
  try {
    return await read(input);
  } catch (cause) {
    throw new Error('文件已损坏，或是不支持的格式', { cause });
  } finally {
    input.dispose();
  }
}

/** A shorter delay comes from the encoder, and is neither seen nor heard. */
const LATE_START_SECONDS = 0.2;

/**
 * The file as the cut can play it: with pictures and sound that begin at its start. A file for films may hold a sound
 * alone, as browsers and phones record voices.
 */
export async function prepareMediaFile(file: File, type: 'video' | 'audio') {
  try {
    return await readMediaFile(file, async input => {
      const [picture, sound] = [await input.getPrimaryVideoTrack(), await input.getPrimaryAudioTrack()];
      const isLate = (await input.getFirstTimestamp()) > LATE_START_SECONDS;
      const copy = isLate && (await (await import('./startAtZero')).copyFromZero(input, file));
      // Other containers hide a picture whose codec isn't known.
      const isVoice = sound && !picture && /mp4|webm/.test(file.type);
      return { file: copy || file, type: isVoice ? ('audio' as const) : type };
    });
  } catch {
    // The next probe of the file tells the user.
    return { file, type };
  }
}

/** Answers false also for a picture whose kind the browser can't look into. */
export async function isAnimatedPicture(file: File): Promise<boolean> {
  if (!/gif|webp|png|avif/.test(file.type) || !('ImageDecoder' in globalThis)) return false;
  const decoder = new ImageDecoder({ type: file.type, data: file.stream() });
  try {
    await decoder.tracks.ready;
    return decoder.tracks.selectedTrack?.animated === true;
  } catch {
    return false;
  } finally {
    decoder.close();
  }
}

const RATED_FRAMES = 300;
/** WebM rounds the times of its frames to milliseconds. */
const SAME_DISTANCE_SECONDS = 0.0015;

/** Goes by the most frequent distance between frames: a recorded screen has few frames while nothing moves. */
async function measureFrameRate(track: InputVideoTrack): Promise<number | undefined> {
  const { EncodedPacketSink } = await loadMediaLibrary();
  const times: number[] = [];
  for await (const { timestamp } of new EncodedPacketSink(track).packets(undefined, undefined, {
    metadataOnly: true,
  }))
    if (times.push(timestamp) === RATED_FRAMES) break;
  times.sort((a, b) => a - b);
  const distances = times.slice(1).map((time, index) => time - (times[index] ?? 0));
  let usual: number[] = [];
  for (const distance of distances.filter(seconds => seconds > 0)) {
    const alike = distances.filter(other => Math.abs(other - distance) < SAME_DISTANCE_SECONDS);
    if (alike.length > usual.length) usual = alike;
  }
  return usual.length > 0
    ? nearestFrameRate(usual.length / usual.reduce((sum, seconds) => sum + seconds))
    : undefined;
}

async function videoThumbnail(track: InputVideoTrack): Promise<string | null> {
  const { VideoSampleSink } = await loadMediaLibrary();
  // A camcorder's stream may begin later than that.
  const time = Math.max(THUMBNAIL_SECONDS, await track.getFirstTimestamp());
  await assumeColours(track);
  const sample = await new VideoSampleSink(track).getSample(time);
  if (!sample) return null;
  try {
    return renderThumbnail({
      width: track.displayWidth,
      height: track.displayHeight,
      draw: ({ context, width, height }) => sample.draw(context, 0, 0, width, height),
    });
  } finally {
    sample.close();
  }
}

/** An interrupted download lists frames that it lacks. Answers where those begin; nothing for a whole film. */
async function findCutOff(track: InputVideoTrack): Promise<number | undefined> {
  const { EncodedPacketSink } = await loadMediaLibrary();
  const sink = new EncodedPacketSink(track);
  const options = { metadataOnly: true };
  if (await sink.getPacket(Number.POSITIVE_INFINITY, options)) return undefined;
  const frames = [];
  for await (const frame of sink.packets(undefined, undefined, options)) frames.push(frame);
  // Frames aren't stored in the order in which they show, so the last few may lie behind a lost one.
  let end: number | undefined;
  for (const { timestamp, duration } of frames.sort((a, b) => a.timestamp - b.timestamp)) {
    if (end !== undefined && timestamp - end > duration / 2) break;
    end = timestamp + duration;
  }
  if (!end) throw new Error('The file holds no frame');
  return end;
}

export async function probeVideoFile({ file }: { file: Blob }) {
  const facts = await readMediaFile(file, async input => {
    const track = await input.getPrimaryVideoTrack();
    if (!track) return null;
    const cutOff = await findCutOff(track);
    const canDecode = await track.canDecode();
    return {
      duration: cutOff ?? (await input.computeDuration()),
      isCutOff: cutOff !== undefined,
      width: track.displayWidth,
      height: track.displayHeight,
      fps: await measureFrameRate(track),
      hasAudio: (await input.getPrimaryAudioTrack()) !== null,
      codec: track.codec,
      canDecode,
      thumbnailUrl: canDecode ? await videoThumbnail(track) : null,
    };
  });
  if (!facts) throw new Error('文件中未找到视频轨道');
  return facts;
}

/** In seconds. Also fails for a sound that couldn't be played, such as a Dolby track. */
export async function readAudioDuration(file: Blob): Promise<number> {
  const duration = await readMediaFile(file, async input =>
    (await input.getPrimaryAudioTrack())?.computeDuration(),
  );
  if (!duration) throw new Error('文件中未找到音频轨道');
  (await openSoundSource(file))?.close();
  return duration;
}
