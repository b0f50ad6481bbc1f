import { runFfmpeg } from './ffmpeg';

export interface SpeechWish {
  text: string;
  /** A name; each sounds different. Several take the text's lines, one each. */
  voice?: string | readonly string[];
  format?: 'mp3' | 'wav' | 'ogg';
}

export const speechRate = 24_000;
/** Pentatonic, so that every text sounds bearable. A character has one of these pitches. */
export const speechNotes = [196, 220, 262, 294, 330, 392];
/** A voice is higher or lower than the first, and has overtones of its own. */
export const speechVoices = [
  { pitch: 1, overtones: [1, 0.5, 0.25] },
  { pitch: 0.76, overtones: [1, 0.7, 0.4] },
  { pitch: 1.34, overtones: [1, 0.25, 0.1] },
  { pitch: 1.16, overtones: [1, 0.1, 0.5] },
  { pitch: 0.87, overtones: [1, 0.2, 0.2] },
];

export const syllableSeconds = 0.18;
const samplesPerSyllable = Math.round(speechRate * syllableSeconds);

const isPause = (character: string) => /[\s\p{P}]/u.test(character);

const letter = String.raw`(?:(?![\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Thai}])[\p{L}\p{M}\p{N}])`;
const words = new RegExp(String.raw`${letter}+(?:['’]${letter}+)*|[^\s\p{P}]`, 'gu');

/** What services time, in ms: words, and single characters where those stand without blanks. */
export const timedWords = (said: string) =>
  Array.from(said.matchAll(words), ({ 0: text, index }) => {
    const begin = [...said.slice(0, index)].length;
    const end = begin + [...text].length;
    const [begin_time = 0, end_time = 0] = [begin, end].map(at => Math.round(at * syllableSeconds * 1000));
    return { text, begin_index: begin, end_index: end, begin_time, end_time };
  });

export const speechSeconds = (text: string) =>
  Number((Math.max(1, [...text.trim()].length) * syllableSeconds).toFixed(2));

/** The number of the voice. */
function voiceOf(name = ''): number {
  let sum = 0;
  for (const character of name) sum = (sum * 31 + (character.codePointAt(0) ?? 0)) % 9973;
  return sum % speechVoices.length;
}

/** What is heard for each character of a text: a note of its line's voice, or a pause. */
export function syllablesOf({ text, voice }: SpeechWish) {
  const voices = [voice].flat().map(voiceOf);
  let line = 0;
  return [...text.trim()].map(character => {
    if (character === '\n') line++;
    const note = isPause(character) ? undefined : (character.codePointAt(0) ?? 0) % speechNotes.length;
    return { character, note, voice: voices[Math.min(line, voices.length - 1)] ?? 0 };
  });
}

function humsOf(voice: number): Int16Array[] {
  const { pitch = 1, overtones = [] } = speechVoices[voice] ?? {};
  return speechNotes.map(note =>
    Int16Array.from({ length: samplesPerSyllable }, (_, sample) => {
      const angle = (2 * Math.PI * note * pitch * sample) / speechRate;
      const swell = Math.sin((Math.PI * sample) / samplesPerSyllable) ** 3;
      const wave = overtones.reduce((sum, strength, at) => sum + strength * Math.sin(angle * (at + 1)), 0);
      return 6000 * swell * wave;
    }),
  );
}

/** The notes of each voice that has spoken. */
const hums: Int16Array[][] = [];

/** Speaks a text as one short hum for each character, with pauses at the punctuation. Mono, 16 bit. */
export function speechSamples(text: string, voice?: SpeechWish['voice']): Int16Array {
  const syllables = syllablesOf({ text, voice });
  const samples = new Int16Array(Math.max(1, syllables.length) * samplesPerSyllable);
  for (const [place, { note = -1, voice }] of syllables.entries()) {
    hums[voice] ??= humsOf(voice);
    samples.set(hums[voice][note] ?? [], place * samplesPerSyllable);
  }
  return samples;
}

/** Synthesised speech, as long as the text. */
export function makeSpeech(wish: string | SpeechWish): Promise<Buffer> {
  const { text, voice, format = 'mp3' } = typeof wish === 'string' ? { text: wish } : wish;
  const input = new Uint8Array(speechSamples(text, voice).buffer);
  const codec = format === 'ogg' ? ['-c:a', 'libopus'] : [];
  return runFfmpeg(
    ['-f', 's16le', '-ar', String(speechRate), '-ac', '1', '-i', 'hum.raw', ...codec],
    `speech.${format}`,
    {
      'hum.raw': input,
    },
  );
}
