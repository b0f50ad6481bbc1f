import { runFfmpeg } from './ffmpeg';

const rate = 24_000;
/** Pentatonic, so that every text sounds bearable. */
const notes = [196, 220, 262, 294, 330, 392];

const syllableSeconds = 0.18;

/** Nine minutes at most. */
const syllablesOf = (text: string) => [...text.trim()].slice(0, 3000);

export const speechSeconds = (text: string) =>
  Number((Math.max(1, syllablesOf(text).length) * syllableSeconds).toFixed(2));

/** One short hum for each character, with pauses at the punctuation. Mono, 16 bit. */
export function speechSamples(text: string): Int16Array {
  const samplesPerSyllable = Math.round(rate * syllableSeconds);
  const syllables = syllablesOf(text);
  const samples = new Int16Array(Math.max(1, syllables.length) * samplesPerSyllable);
  for (const [place, syllable] of syllables.entries()) {
    if (/[\s\p{P}]/u.test(syllable)) continue;
    const pitch = notes[(syllable.codePointAt(0) ?? 0) % notes.length] ?? 220;
    for (let sample = 0; sample < samplesPerSyllable; sample++) {
      const angle = (2 * Math.PI * pitch * sample) / rate;
      const swell = Math.sin((Math.PI * sample) / samplesPerSyllable);
      const wave = Math.sin(angle) + 0.5 * Math.sin(2 * angle) + 0.25 * Math.sin(3 * angle);
      samples[place * samplesPerSyllable + sample] = 6000 * swell * wave;
    }
  }
  return samples;
}

/** Synthesised speech, as long as the text. */
export function makeSpeech(text: string, format: 'mp3' | 'wav' | 'ogg' = 'mp3'): Promise<Buffer> {
  const input = new Uint8Array(speechSamples(text).buffer);
  const codec = format === 'ogg' ? ['-c:a', 'libopus'] : [];
  return runFfmpeg(
    ['-f', 's16le', '-ar', String(rate), '-ac', '1', '-i', 'hum.raw', ...codec],
    `speech.${format}`,
    {
      'hum.raw': input,
    },
  );
}
