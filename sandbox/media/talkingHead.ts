import { type ClipWish, inTurn, scaledFrame } from './clip';
import { runFfmpeg } from './ffmpeg';
import { makePicture } from './picture';
import type { ReadSent } from './sent';

/** Somebody who speaks: the picture or film that was sent, with a mouth that follows the sound. */
export interface TalkingHeadWish extends Pick<ClipWish, 'width' | 'height' | 'prompt' | 'index'> {
  picture?: string;
  /** The frame is turned for an upright picture, as it always is for an upright film. */
  turnsWithPicture?: boolean;
  film?: string;
  sound?: string;
  /** The stretch of the sound that is spoken, in seconds. By default all of it. */
  from?: number;
  seconds?: number;
}

const mouthsPerSecond = 12;
const rate = 6000;
const mouth = { width: 48, height: 32 };

/** An ellipse for each twelfth of a second, as high as the sound is loud. */
function drawMouths(samples: Int16Array): Uint8Array {
  const samplesPerMouth = rate / mouthsPerSecond;
  const count = Math.max(1, Math.ceil(samples.length / samplesPerMouth));
  const { width, height } = mouth;
  const pixels = new Uint8Array(count * width * height * 4);
  for (let at = 0; at < count; at++) {
    const heard = samples.subarray(at * samplesPerMouth, (at + 1) * samplesPerMouth);
    const loudness = Math.sqrt(heard.reduce((sum, value) => sum + value * value, 0) / (heard.length || 1));
    const open = 2 + (height / 2 - 2) * Math.min(1, loudness / 5000);
    for (let y = 0; y < height; y++) {
      for (let x = 0; x < width; x++) {
        const distance = ((x - width / 2) / (width / 2)) ** 2 + ((y - height / 2) / open) ** 2;
        if (distance > 1) continue;
        const pixel = ((at * height + y) * width + x) * 4;
        pixels.set(distance > 0.6 ? [178, 60, 66, 255] : [60, 12, 20, 255], pixel);
      }
    }
  }
  return pixels;
}

async function isUpright(picture: Uint8Array): Promise<boolean> {
  const { default: sharp } = await import('sharp');
  const { autoOrient } = await sharp(picture).metadata();
  return autoOrient.height > autoOrient.width;
}

export async function makeTalkingHead(wish: TalkingHeadWish, read: ReadSent): Promise<Buffer> {
  const [picture, film, sound] = await Promise.all([wish.picture, wish.film, wish.sound].map(read));
  const seen = film
    ? await runFfmpeg(['-i', 'film', '-frames:v', '1'], 'frame.png', { film })
    : wish.turnsWithPicture && picture;
  const isTurned = seen && (await isUpright(seen));
  const { width, height } = scaledFrame(isTurned ? { width: wish.height, height: wish.width } : wish);
  const stretch = [
    ...(wish.from ? ['-ss', String(wish.from)] : []),
    ...(wish.seconds ? ['-t', String(wish.seconds)] : []),
  ];
  // A sound that lies elsewhere can't be read here, and is replaced by a tone.
  const heard: { args: string[]; files: Record<string, Uint8Array> } = sound
    ? { args: [...stretch, '-i', 'sound'], files: { sound } }
    : { args: ['-f', 'lavfi', '-i', `sine=frequency=220:duration=${wish.seconds ?? 5}`], files: {} };
  const face = film ?? picture ?? (await makePicture({ ...wish, width, height, references: 0 }));
  const background = film
    ? ['-stream_loop', '-1', '-i', 'face']
    : ['-loop', '1', '-framerate', '24', '-i', 'face'];

  return inTurn(async () => {
    const raw = await runFfmpeg(
      [...heard.args, '-vn', '-f', 's16le', '-ar', String(rate), '-ac', '1'],
      'heard.raw',
      heard.files,
    );
    const samples = new Int16Array(raw.buffer.slice(raw.byteOffset, raw.byteOffset + (raw.length & ~1)));
    const filters = [
      `[0:v]fps=24,scale=${width}:${height}:force_original_aspect_ratio=increase,crop=${width}:${height}[face]`,
      `[1:v]scale=${Math.round(width / 5)}:-1[mouth]`,
      `[face][mouth]overlay=(W-w)/2:H*${0.6 + ((wish.index ?? 0) % 5) / 50}:eof_action=repeat,format=yuv420p[out]`,
    ];
    const args = [
      ...background,
      ...['-f', 'rawvideo', '-pix_fmt', 'rgba', '-s', `${mouth.width}x${mouth.height}`],
      ...['-framerate', String(mouthsPerSecond), '-i', 'mouths.raw', ...heard.args],
      ...['-filter_complex', filters.join(';'), '-map', '[out]', '-map', '2:a'],
      ...['-t', String(samples.length / rate), '-threads', '1', '-c:a', 'aac', '-b:a', '96k'],
      ...['-c:v', 'libx264', '-preset', 'ultrafast', '-movflags', '+faststart'],
    ];
    return runFfmpeg(args, 'speaker.mp4', { ...heard.files, face, 'mouths.raw': drawMouths(samples) });
  });
}
