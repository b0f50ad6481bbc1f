import { z } from 'zod';
import type { SandboxContext } from '../context';
import { runFfmpeg } from '../media/ffmpeg';
import { measure } from '../media/measure';
import { makeSpeech } from '../media/speech';
import { checkBody } from '../refusal';
import { fingerprint, json, type SandboxReply } from '../router';
import { requireKnownKey } from '../routes/keyProbes';
import { readyVoices } from './readyVoices';

/** A voice that a user made at DashScope. */
export interface MadeVoice {
  /** The service that made it, and knows it. */
  service: Service;
  /** The only model that it speaks with. */
  target_model: string;
  createdAt: number;
  language?: string;
  voice_prompt?: string;
  preview_text?: string;
}

const name = z.string().regex(/^\w{1,16}$/);
const language = z.string().min(2).optional();

/** The request by which each service makes a voice. */
const creations = {
  'qwen-voice-enrollment': z.object({
    target_model: z.string().startsWith('qwen3-tts-vc-'),
    preferred_name: name,
    audio: z.object({ data: z.string().regex(/^data:audio\/(wav|mpeg|mp4);base64,/) }),
    language,
  }),
  'qwen-voice-design': z.object({
    target_model: z.string().startsWith('qwen3-tts-vd-'),
    preferred_name: name,
    voice_prompt: z.string().min(1).max(2048),
    preview_text: z.string().min(1).max(1024),
    language,
  }),
  'voice-enrollment': z.object({
    target_model: z.enum(['cosyvoice-v3-flash', 'cosyvoice-v3-plus']),
    prefix: z.string().regex(/^[A-Za-z0-9]\w{0,9}$/),
    url: z.url(),
    language_hints: z.array(z.string()).optional(),
  }),
};
type Service = keyof typeof creations;

const request = z.object({
  model: z.enum(Object.keys(creations) as [Service, ...Service[]]),
  input: z.looseObject({
    action: z.string(),
    voice: z.string().optional(),
    voice_id: z.string().optional(),
    prefix: z.string().optional(),
    page_size: z.number().int().min(1).max(1000).default(10),
    page_index: z.number().int().min(0).default(0),
  }),
});

const mostBytes = 10 * 1024 * 1024;
const mostSeconds = 60;
const rate = 8000;
const audible = 300;

const refuse = (code: string, message: string): SandboxReply => json({ code, message }, 400);
const noSuchVoice = refuse('VoiceNotFound', 'no such voice');

/** Refuses a sample in which the service hears something wrong. */
async function hearSample(bytes: Uint8Array | undefined): Promise<SandboxReply | undefined> {
  if (!bytes) return refuse('Audio.DownloadError', 'the audio can not be fetched');
  const sound = await runFfmpeg(
    ['-i', 'sample', '-f', 's16le', '-ar', String(rate), '-ac', '1'],
    'sample.pcm',
    {
      sample: bytes,
    },
  ).catch(() => undefined);
  if (!sound) return refuse('Audio.DecoderError', 'the audio can not be decoded');
  if (sound.length / 2 / rate > mostSeconds) {
    return refuse('Audio.DurationLimitError', `the audio is longer than ${mostSeconds} s`);
  }
  const samples = new Int16Array(sound.buffer, sound.byteOffset, sound.length / 2);
  if (samples.some(sample => Math.abs(sample) > audible)) return undefined;
  return refuse('Audio.SilentAudioError', 'no voice is heard in the audio');
}

/** Refuses a sample in the wrong form: this service takes only one channel, at a high rate. */
async function formProblem(sample: Uint8Array): Promise<SandboxReply | undefined> {
  const { codec = '', channels, sampleRate = 0 } = (await measure(sample)) ?? {};
  if (!['pcm_s16le', 'mp3', 'aac'].includes(codec))
    return refuse('Audio.DecoderError', `unsupported: ${codec}`);
  const isFit = channels === 1 && sampleRate >= 24_000;
  return isFit ? undefined : refuse('Audio.PreprocessError', 'mono audio with 24 kHz or more is required');
}

/** A time as DashScope writes it, on the clock of Beijing. */
const timeText = (time: number) =>
  new Date(time + 8 * 3_600_000).toISOString().slice(0, 19).replace('T', ' ');

/** Why a voice can't speak, or not with that model. */
export function voiceProblem(
  { site, taskSeconds }: SandboxContext,
  id: string,
  model?: string,
): string | undefined {
  const made = site.madeVoices[id];
  if (!made) {
    if (readyVoices(model).includes(id)) return undefined;
    return model === 'cosyvoice-v3-plus' ? '[cosyvoice:]Engine return error code: 418' : 'no such voice';
  }
  if (model && made.target_model !== model) return `the voice speaks only with ${made.target_model}`;
  return statusOf(made, taskSeconds) === 'OK' ? undefined : 'the voice is still being reviewed';
}

const statusOf = ({ service, createdAt }: MadeVoice, taskSeconds: number) =>
  service === 'voice-enrollment' && Date.now() < createdAt + taskSeconds * 500 ? 'DEPLOYING' : 'OK';

/** The voices that users make: by cloning and by describing them. */
export function addSpeechVoiceRoutes(context: SandboxContext): void {
  const { router, media, site, taskSeconds, addSubmission } = context;
  const idField = (service: Service) => (service === 'voice-enrollment' ? 'voice_id' : 'voice');

  function listedVoice(id: string, made: MadeVoice) {
    const { service, createdAt, ...facts } = made;
    const status = service === 'voice-enrollment' ? { status: statusOf(made, taskSeconds) } : {};
    return { [idField(service)]: id, gmt_create: timeText(createdAt), ...facts, ...status };
  }

  async function fetchSample(url: string) {
    const place = media.keepSent(url);
    if (place) return media.read(place);
    const answer = await fetch(url).catch(() => undefined);
    return answer?.ok ? new Uint8Array(await answer.arrayBuffer()) : undefined;
  }

  async function create(service: Service, input: object): Promise<SandboxReply> {
    const keep = (prefix: string, facts: Omit<MadeVoice, 'service' | 'createdAt'>) => {
      const id = `${prefix}-${fingerprint(input, Date.now()).slice(0, 12)}`;
      site.madeVoices[id] = { service, createdAt: Date.now(), ...facts };
      return { [idField(service)]: id, target_model: facts.target_model };
    };
    if (service === 'voice-enrollment') {
      const { target_model, prefix, url, language_hints } = checkBody(creations[service], input);
      const problem = await hearSample(await fetchSample(url));
      const facts = { target_model, language: language_hints?.[0] };
      return problem ?? json({ output: keep(`${target_model}-${prefix}`, facts) });
    }
    if (service === 'qwen-voice-enrollment') {
      const { target_model, preferred_name, audio, language } = checkBody(creations[service], input);
      if (audio.data.length > mostBytes)
        return refuse('Audio.FileSizeExceed', 'the audio is larger than 10 MB');
      const sample = Buffer.from(audio.data.replace(/^.*?,/, ''), 'base64');
      const problem = (await hearSample(sample)) ?? (await formProblem(sample));
      return (
        problem ?? json({ output: keep(`qwen-tts-vc-${preferred_name}-voice`, { target_model, language }) })
      );
    }
    const { preferred_name, ...facts } = checkBody(creations[service], input);
    const output = keep(`qwen-tts-vd-${preferred_name}-voice`, facts);
    const preview = await makeSpeech({ text: facts.preview_text, voice: output.voice, format: 'wav' });
    return json({ output: { ...output, preview_audio: { data: preview.toString('base64') } } });
  }

  router.on('POST /dashscope/api/v1/services/audio/tts/customization', async received => {
    requireKnownKey(site, received);
    const { model: service, input } = checkBody(request, received.json());
    const action = input.action.replace(/_voice$/, '');
    if (action === 'create') return create(service, input);
    if (action === 'list') {
      const own = Object.entries(site.madeVoices)
        .filter(([id, made]) => made.service === service && id.includes(`-${input.prefix ?? ''}`))
        .reverse();
      const first = input.page_index * input.page_size;
      const voice_list = own.slice(first, first + input.page_size).map(([id, made]) => listedVoice(id, made));
      return json({ output: { voice_list, total_count: own.length } });
    }
    const id = input[idField(service)] ?? '';
    const made = site.madeVoices[id];
    if (made?.service !== service) return noSuchVoice;
    if (action === 'delete') delete site.madeVoices[id];
    return json({ output: listedVoice(id, made) });
  });

  const timesOfSlot = 10;
  addSubmission('POST /v1/audio/voice_design', {
    schema: z.strictObject({
      model: z.literal('seed-voice-design'),
      speaker_id: z.string().startsWith('S_'),
      text: z.string().min(1).max(300),
      prompt: z.strictObject({ text_prompt: z.string().min(1).max(200) }),
      language: z.union([z.literal(0), z.literal(1)]),
    }),
    price: () => 0.2,
    answer({ speaker_id, text, prompt }, { origin }) {
      const used = site.voiceSlots[speaker_id] ?? 0;
      if (used >= timesOfSlot) return json({ code: 45001123, message: 'no training times are left' }, 403);
      site.voiceSlots[speaker_id] = used + 1;
      const wish = { text, voice: prompt.text_prompt, format: 'wav' } as const;
      const demo_audio = media.add(origin, 'wav', 'speech', wish);
      return json({ status: 4, speaker_id, demo_audio, available_training_times: timesOfSlot - used - 1 });
    },
  });
}
