import { z } from 'zod';
import type { SandboxContext } from '../context';
import { type Heard, listenTo } from '../media/listening';
import { Refusal } from '../refusal';
import { json, SentFile } from '../router';

/** A WAV file's first channel. */
export function readWav(bytes: Uint8Array) {
  const wav = Buffer.from(bytes);
  if (wav.toString('latin1', 0, 4) !== 'RIFF') throw new Refusal('file: is no WAV');
  const channels = wav.readUInt16LE(22);
  const rate = wav.readUInt32LE(24);
  const first = wav.indexOf('data') + 8;
  const length = Math.floor((wav.length - first) / 2 / channels);
  const samples = Int16Array.from({ length }, (_, at) => wav.readInt16LE(first + at * 2 * channels));
  return { samples, rate, duration: length / rate };
}

/** A pause that a recogniser hears as a part of the sentence before it. */
const shortPause = 1;

/** The times as recognisers give them: in tenths of a second, and a sentence lasts until the next one begins. */
const asRecognised = (heard: readonly Heard[]): Heard[] =>
  heard.map((segment, at) => {
    const next = heard[at + 1]?.start ?? Infinity;
    const end = next - segment.end < shortPause ? next : segment.end;
    return { ...segment, start: Math.round(segment.start * 10) / 10, end: Math.round(end * 10) / 10 };
  });

/** Recognises speech, but only that of the practice voice: other sound gets a made-up sentence for each stretch. */
export function addTranscriptionRoutes({ media, addSubmission }: SandboxContext): void {
  addSubmission('POST /v1/audio/transcriptions', {
    schema: z.strictObject({
      file: z.tuple([z.instanceof(SentFile)]),
      model: z.literal('whisper-large'),
      response_format: z.literal('verbose_json'),
      language: z.string().optional(),
    }),
    price: () => 0.02,
    async answer({ file: [file] }) {
      const { duration, ...sound } = readWav(file.bytes);
      if (duration > 140) throw new Refusal('file: is longer than 140 s');
      return json({ duration, segments: asRecognised(listenTo(sound, media.wishesOf('speech'))) });
    },
  });
}
