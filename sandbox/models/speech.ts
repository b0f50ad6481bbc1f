import { z } from 'zod';
import type { SandboxContext } from '../context';
import { checkMedia } from '../media/limits';
import { makeSpeech, speechSeconds, timedWords } from '../media/speech';
import { json } from '../router';
import type { AddSubmission } from '../submissions';
import { priceOf as priceOfSong } from '../workbenches/music/models';
import { isSoundTask, type SoundTask, soundTask, startSoundTask } from '../workbenches/music/soundTasks';

const text = (max: number) =>
  z
    .string()
    .trim()
    .min(1)
    .refine(said => [...said].length <= max, `is longer than ${max}`);
const name = z.string().min(1);

const speechTask = z.discriminatedUnion('model', [
  z.strictObject({
    model: z.enum(['minimax-speech-2.8-hd', 'minimax-speech-2.8-turbo']),
    text: text(10_000),
    extra: z.strictObject({
      voice_id: name,
      emotion: name.optional(),
      speed: z.number().min(0.5).max(2),
      volume: z.number().positive().max(10),
      pitch: z.number().int().min(-12).max(12),
    }),
  }),
  z.strictObject({
    model: z.literal('kling-tts'),
    text: text(1000),
    extra: z.strictObject({
      voice_id: name,
      voice_language: z.enum(['zh', 'en']),
      voice_speed: z.number().min(0.8).max(2),
    }),
  }),
  z.strictObject({
    model: z.literal('minimax-voice-clone'),
    text: text(10_000),
    extra: z.strictObject({
      audio: name,
      custom_voice_id: z.string().regex(/^[A-Za-z][\w-]{7,}$/),
      model: name,
      need_noise_reduction: z.boolean(),
      need_volume_normalization: z.boolean(),
      accuracy: z.number().min(0).max(1).optional(),
      language_boost: name.optional(),
    }),
  }),
]);

const seedAudioRequest = z.strictObject({
  model: z.literal('seed-audio'),
  text_prompt: text(3000),
  audio_config: z.strictObject({
    format: z.enum(['mp3', 'wav', 'ogg_opus']),
    sample_rate: z.number().int().min(8000).max(48_000),
    speech_rate: z.number().min(-50).max(100).optional(),
    loudness_rate: z.number().min(-50).max(100).optional(),
    pitch_rate: z.number().min(-12).max(12).optional(),
    enable_subtitle: z.boolean().optional(),
  }),
  references: z
    .union([
      z.tuple([z.strictObject({ image_url: name })]),
      z
        .array(z.union([z.strictObject({ speaker: name }), z.strictObject({ audio_url: name })]))
        .min(1)
        .max(3),
    ])
    .optional(),
});

const speechOf = ({ text, extra }: z.output<typeof speechTask>) => ({
  text,
  voice: 'voice_id' in extra ? extra.voice_id : extra.custom_voice_id,
});

const turnMark = /^ *@音频(\d)(?:（[^）]*）)?：/;

/** The spoken words of a prompt without the stage directions, and the speaker of each line. */
function spokenOf(prompt: string, speakers: readonly string[]) {
  const lines = prompt
    .replace(/\[[^\]]*\]|【[^】]*】/g, '')
    .trim()
    .split('\n');
  let speaker = speakers[0] ?? '';
  const voice = lines.map(line => {
    // A line that names nobody goes on in the voice before it.
    speaker = speakers[Number(turnMark.exec(line)?.[1]) - 1] ?? speaker;
    return speaker;
  });
  return { text: lines.map(line => line.replace(turnMark, '')).join('\n') || prompt, voice };
}

/** The price goes by every thousand characters, or part of them. */
const priceOf = (said: string) => 0.05 * Math.ceil([...said].length / 1000);

/** Speech of the maker's gateway: as tasks, and from the one model that answers at once. */
export function addSpeechRoutes({ tasks, media }: SandboxContext, addSubmission: AddSubmission): void {
  addSubmission<z.output<typeof speechTask> | SoundTask>('POST /runninghub/v1/text-to-audio', {
    schema: request => (isSoundTask(request.json()) ? soundTask : speechTask),
    references: ({ extra }) => ('audio' in extra ? [extra.audio] : []),
    price: body => (isSoundTask(body) ? priceOfSong(body) : priceOf(body.text)),
    answer(body, request) {
      if (isSoundTask(body)) return startSoundTask({ tasks, media }, body, request);
      const { origin, path } = request;
      return json({ data: tasks.start(path, body, media.add(origin, 'mp3', 'speech', speechOf(body))).id });
    },
  });

  addSubmission('POST /v1/audio/generations', {
    schema: seedAudioRequest,
    inspect: ({ references = [] }) => {
      const sounds = references.flatMap(one => ('audio_url' in one ? one.audio_url : []));
      return checkMedia({ media }, sounds, { seconds: [0, 30], megabytes: 10 });
    },
    references: ({ references = [] }) =>
      references.flatMap(one => ('speaker' in one ? [] : Object.values(one))),
    price: body => priceOf(body.text_prompt),
    async answer(body, { origin, path }) {
      const { text_prompt: prompt, audio_config: config, references = [] } = body;
      const format = config.format === 'ogg_opus' ? 'ogg' : config.format;
      const speakers = references.map((one, at) => ('speaker' in one ? one.speaker : `sample ${at + 1}`));
      const wish = { ...spokenOf(prompt, speakers), format } as const;
      const said = wish.text;
      const { url } = tasks.start(path, body, media.add(origin, format, 'speech', wish));
      const audio = await makeSpeech(wish);
      const duration = speechSeconds(said);
      const words = timedWords(said.trim()).map(({ text, begin_time: start_time, end_time }) => ({
        text,
        start_time,
        end_time,
      }));
      const subtitle = config.enable_subtitle
        ? { text: said, sentences: [{ text: said, words }] }
        : undefined;
      return json({ url, audio: audio.toString('base64'), duration, original_duration: duration, subtitle });
    },
  });
}
