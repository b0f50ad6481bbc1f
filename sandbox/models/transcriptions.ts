import { z } from 'zod';
import { Refusal } from '../refusal';
import { json } from '../router';
import type { AddSubmission } from '../submissions';

const sentences = [
  '海边的风很大，远处有一条船正慢慢驶过，天色一点一点暗了下来，我们该回家了。',
  '这是练习环境听到的一句话。',
];

/** Sound with pauses of under half a second in it is one stretch. */
function listenTo(wav: Buffer) {
  if (wav.toString('latin1', 0, 4) !== 'RIFF') throw new Refusal('file: is no WAV');
  const [bytesPerSecond, first] = [wav.readUInt32LE(28), wav.indexOf('data') + 8];
  const duration = (wav.length - first) / bytesPerSecond;
  if (duration > 140) throw new Refusal('file: is longer than 140 s');
  const stretches: { start: number; end: number }[] = [];
  for (let at = first; at + 2 <= wav.length; at += 2) {
    if (Math.abs(wav.readInt16LE(at)) < 300) continue;
    const [time, last] = [(at - first) / bytesPerSecond, stretches.at(-1)];
    if (last && time - last.end < 0.5) last.end = time;
    else stretches.push({ start: time, end: time });
  }
  return { stretches, duration };
}

/** It understands nothing: it hears one sentence in each stretch of sound. */
export function addTranscriptionRoutes(addSubmission: AddSubmission): void {
  addSubmission('POST /v1/audio/transcriptions', {
    schema: z.strictObject({
      file: z.tuple([z.instanceof(Blob)]),
      model: z.literal('whisper-large'),
      response_format: z.literal('verbose_json'),
      language: z.string().optional(),
    }),
    price: () => 0.02,
    async answer({ file: [file] }) {
      const { stretches, duration } = listenTo(Buffer.from(await file.arrayBuffer()));
      return json({
        duration,
        segments: stretches.map((span, at) => ({ ...span, text: sentences[at % sentences.length] })),
      });
    },
  });
}
