import { runFfmpeg } from './ffmpeg';
import type { ReadSent } from './sent';
import { makeSong } from './song';

/** Where in the spectrum an instrument is looked for, in hertz. */
export const trackBands = {
  人声: [250, 3400],
  鼓: [5000, 11_000],
  贝斯: [40, 250],
  吉他: [800, 5000],
  其他: [3400, 8000],
  伴奏: [40, 11_000],
} satisfies Record<string, [from: number, to: number]>;

export type TrackName = keyof typeof trackBands;

interface TrackWish {
  /** A sound, or a film with sound. */
  sound?: string;
  track: TrackName;
}

/** Makes a track from one band of a sound: rough, but as long as the whole, and different for each track. */
export async function makeTrack({ sound, track }: TrackWish, read: ReadSent): Promise<Buffer> {
  const bytes = (await read(sound)) ?? (await makeSong({ prompt: '分轨', index: 0, instrumental: false }));
  const [from, to] = trackBands[track];
  return runFfmpeg(['-i', 'sound', '-vn', '-af', `highpass=${from},lowpass=${to}`], 'track.mp3', {
    sound: bytes,
  });
}

/** Several tracks as one ZIP file. */
export async function makeTrackArchive(
  { sound, tracks }: { sound?: string; tracks: TrackName[] },
  read: ReadSent,
): Promise<Uint8Array> {
  const { Uint8ArrayReader, Uint8ArrayWriter, ZipWriter } = await import('@zip.js/zip.js');
  const zip = new ZipWriter(new Uint8ArrayWriter(), { useWebWorkers: false, level: 0 });
  for (const track of tracks) {
    const bytes = await makeTrack({ sound, track }, read);
    await zip.add(`${track}.mp3`, new Uint8ArrayReader(new Uint8Array(bytes)));
  }
  return zip.close();
}
