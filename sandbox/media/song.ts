import { createHash } from 'node:crypto';
import { runFfmpeg } from './ffmpeg';

export interface SongWish {
  /** Chooses key, chords and tune. */
  prompt: string;
  /** Which of the songs of one request this is. */
  index: number;
  instrumental: boolean;
  /** Beats per minute. */
  tempo?: number;
  /** In beats, which are as many notes of the tune. */
  length?: number;
}

const rate = 22_050;
const usual = { tempo: 120, length: 48 };

export const songSeconds = (usual.length * 60) / usual.tempo;

/** Semitones above the key note. */
const majorScale = [0, 2, 4, 5, 7, 9, 11];
/** Degrees of the scale, one chord a bar. */
const progressions = [
  [0, 4, 5, 3],
  [5, 3, 0, 4],
  [0, 5, 3, 4],
];

/** The strengths of a tone's overtones, and how fast it dies away. */
const instruments = {
  bass: { partials: [1, 0.4], decay: 2.5, gain: 0.22 },
  keys: { partials: [1, 0.3, 0.1], decay: 4, gain: 0.11 },
  bell: { partials: [1, 0, 0.25], decay: 3, gain: 0.16 },
  voice: { partials: [1, 0.6, 0.4, 0.15], decay: 0.8, gain: 0.12 },
};

const secondsOf = ({ tempo = usual.tempo, length = usual.length }: Partial<SongWish>) =>
  (length * 60) / tempo;

/** Bass, broken chords, a tune and drums in four-four time. Mono. */
function compose(wish: SongWish): Float32Array {
  const { prompt, index, instrumental, length = usual.length } = wish;
  const songSeconds = secondsOf(wish);
  const beatSeconds = songSeconds / length;
  const dice = createHash('sha512').update(`${index} ${prompt}`).digest();
  const roll = (turn: number, sides: number) => (dice[turn % dice.length] ?? 0) % sides;
  const keyNote = 196 * 2 ** (roll(0, 7) / 12);
  const chords = progressions[roll(1, progressions.length)] ?? [];
  const samples = new Float32Array(Math.round(songSeconds * rate));

  function add(beat: number, seconds: number, wave: (time: number) => number) {
    const start = Math.round(beat * beatSeconds * rate);
    const length = Math.min(Math.round(seconds * rate), samples.length - start);
    for (let step = 0; step < length; step++) {
      // Without a moment to swell and fade, every note would click.
      const edge = Math.min(1, step / 100, (length - step) / 400);
      samples[start + step] = (samples[start + step] ?? 0) + edge * wave(step / rate);
    }
  }

  function play(
    instrument: keyof typeof instruments,
    beat: number,
    beats: number,
    degree: number,
    octave: number,
  ) {
    const { partials, decay, gain } = instruments[instrument];
    const pitch = keyNote * 2 ** (octave + Math.floor(degree / 7) + (majorScale[degree % 7] ?? 0) / 12);
    const tone = (time: number) =>
      partials.reduce(
        (sum, strength, place) => sum + strength * Math.sin(2 * Math.PI * pitch * (place + 1) * time),
        0,
      );
    add(beat, beats * beatSeconds, time => gain * Math.exp(-decay * time) * tone(time));
  }

  const kick = (time: number) => 0.35 * Math.exp(-18 * time) * Math.sin(2 * Math.PI * 70 * time * (1 - time));
  const brush = (time: number) => 0.06 * Math.exp(-35 * time) * (Math.random() * 2 - 1);

  for (let beat = 0; beat < length; beat++) {
    const chord = chords[Math.floor(beat / 4) % 4] ?? 0;
    if (beat % 2 === 0) play('bass', beat, 2, chord, -2);
    for (const half of [0, 1]) play('keys', beat + half / 2, 1, chord + 2 * ((2 * beat + half) % 3), 0);
    // Two bars of introduction.
    if (beat < 8) continue;
    add(beat, 0.2, kick);
    if (beat % 2 === 1) add(beat, 0.2, brush);
    if (beat % 8 !== 7)
      play(
        instrumental ? 'bell' : 'voice',
        beat,
        beat % 8 === 6 ? 2 : 1,
        chord + 2 * roll(2 + (beat % 16), 3),
        1,
      );
  }
  return samples;
}

/** A short song as MP3. */
export function makeSong(wish: SongWish): Promise<Buffer> {
  const input = ['-f', 'f32le', '-ar', String(rate), '-ac', '1', '-i', 'song.raw'];
  return runFfmpeg([...input, '-af', `afade=t=out:st=${secondsOf(wish) - 2}:d=2`], 'song.mp3', {
    'song.raw': new Uint8Array(compose(wish).buffer),
  });
}
