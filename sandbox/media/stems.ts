import { runFfmpeg } from './ffmpeg';
import type { ReadSent } from './sent';
import { makeSong } from './song';

const rate = 44_100;
const raw = ['-f', 'f32le', '-ar', String(rate), '-ac', '1'];

export const stemNames = {
  5: ['vocals', 'drums', 'bass', 'guitar', 'other'],
  12: [
    ...['vocals', 'backing_vocals', 'drums', 'percussion', 'bass', 'guitar', 'piano', 'strings'],
    ...['brass', 'woodwinds', 'synth', 'other'],
  ],
} as const;

export type StemCount = keyof typeof stemNames;

export interface StemsWish {
  /** A song. */
  sound?: string;
  count: StemCount;
}

/** The part of a sound below a frequency. */
function below(samples: Float32Array, frequency: number): Float32Array {
  const share = 1 - Math.exp((-2 * Math.PI * frequency) / rate);
  let level = 0;
  return samples.map(sample => {
    level += share * (sample - level);
    return level;
  });
}

/** Splits a song into one band for each track. Added up, the bands are the song again, sample by sample. */
function split(samples: Float32Array, count: number): Float32Array[] {
  const lows = Array.from({ length: count - 1 }, (_, place) =>
    below(samples, 80 * 100 ** (place / Math.max(1, count - 2))),
  );
  return [...lows, samples].map((band, place) => {
    const under = lows[place - 1];
    return under ? band.map((sample, at) => sample - (under[at] ?? 0)) : band;
  });
}

async function splitSong({ sound, count }: StemsWish, read: ReadSent): Promise<Float32Array[]> {
  const song = (await read(sound)) ?? (await makeSong({ prompt: '分轨', index: 0, instrumental: false }));
  const bytes = await runFfmpeg(['-i', 'sound', '-vn', ...raw], 'song.raw', { sound: song });
  return split(new Float32Array(new Uint8Array(bytes).buffer), count);
}

const encode = (samples: Float32Array) =>
  runFfmpeg([...raw, '-i', 'stem.raw', '-b:a', '128k'], 'stem.mp3', {
    'stem.raw': new Uint8Array(samples.buffer, samples.byteOffset, samples.byteLength),
  });

/** Makes one of a song's tracks. */
export async function makeStem({ place, ...wish }: StemsWish & { place: number }, read: ReadSent) {
  const tracks = await splitSong(wish, read);
  return encode(tracks[place] ?? new Float32Array(rate));
}

/** All tracks in one ZIP file. */
export async function makeStemArchive(wish: StemsWish, read: ReadSent): Promise<Uint8Array> {
  const { Uint8ArrayReader, Uint8ArrayWriter, ZipWriter } = await import('@zip.js/zip.js');
  const zip = new ZipWriter(new Uint8ArrayWriter(), { useWebWorkers: false, level: 0 });
  const tracks = await splitSong(wish, read);
  for (const [place, name] of stemNames[wish.count].entries()) {
    const bytes = await encode(tracks[place] ?? new Float32Array(rate));
    await zip.add(`${name}.mp3`, new Uint8ArrayReader(new Uint8Array(bytes)));
  }
  return zip.close();
}

/** The song with its drums in front and everything else changed: as long and as fast as it was. */
export async function makeRemix({ sound, prompt }: { sound?: string; prompt: string }, read: ReadSent) {
  const song = await read(sound);
  if (!song) return makeSong({ prompt, index: 0, instrumental: false });
  const graph =
    '[0:a]asplit=2[low][rest];[low]lowpass=f=160,volume=2[beat];' +
    '[rest]highpass=f=160,chorus=0.6:0.9:50|60:0.4|0.32:0.25|0.4:2|1.3[colour];' +
    '[beat][colour]amix=inputs=2:normalize=0,alimiter=limit=0.9';
  return runFfmpeg(['-i', 'sound', '-vn', '-filter_complex', graph], 'remix.mp3', { sound: song });
}
