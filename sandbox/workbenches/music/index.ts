import { z } from 'zod';
import { musicModels } from '@/workbenches/music/model/engines';
import type { SandboxContext } from '../../context';
import { checkMedia, type MediaLimits } from '../../media/limits';
import { Refusal } from '../../refusal';
import { json, type SandboxRequest } from '../../router';
import { priceOf } from './models';
import { songOf } from './songOf';
import { answerSongwriter } from './texts';

const address = z.string().min(1);
const id = z.string().min(1);
const format = z.literal('mp3');
const words = z.string().trim().min(1);
const textOf = (least: number, most: number) =>
  z.string().refine(text => [...text].length >= least && [...text].length <= most, {
    message: `must have ${least} to ${most} characters`,
  });
/** How many songs an order makes, and bills. */
const n = z.number().int().min(1).max(3).default(2);

/** The sounds that each model hears. */
const heard: Record<string, MediaLimits> = {
  [musicModels.minimaxCover]: { formats: ['mp3', 'wav', 'flac'], megabytes: 50, seconds: [6, 360] },
  [musicModels.minimaxCoverPreprocess]: { formats: ['mp3', 'wav', 'flac'], megabytes: 50, seconds: [6, 360] },
  [musicModels.murekaUpload]: { formats: ['mp3', 'm4a'], megabytes: 10, seconds: [30, Infinity] },
};

/** What each model takes. */
export const musicRequest = z
  .discriminatedUnion('model', [
    z.strictObject({
      model: z.literal(musicModels.sunoCustom),
      prompt: words.max(5000),
      extra: z.strictObject({ title: words.max(80), tags: z.string().max(1000) }),
    }),
    z.strictObject({
      model: z.literal(musicModels.sunoSingle),
      extra: z.strictObject({
        description: words.max(400),
        make_instrumental: z.enum(['true', 'false']),
        title: words.max(80).optional(),
      }),
    }),
    z.strictObject({
      model: z.literal(musicModels.minimaxCover),
      prompt: textOf(10, 300),
      lyrics: textOf(10, 1000).optional(),
      extra: z.strictObject({ audioUrl: address, format, coverFeatureId: id.optional() }),
    }),
    z.strictObject({
      model: z.literal(musicModels.minimaxCoverPreprocess),
      extra: z.strictObject({ audioUrl: address }),
    }),
    z.strictObject({
      model: z.literal(musicModels.murekaUpload),
      extra: z.strictObject({ audioUrl: address, purpose: z.enum(['reference', 'vocal', 'instrumental']) }),
    }),
    z.strictObject({
      model: z.literal(musicModels.murekaSong),
      prompt: words.optional(),
      lyrics: textOf(1, 3000),
      extra: z.strictObject({ format, n, referenceId: id.optional(), vocalId: id.optional() }),
    }),
    z.strictObject({
      model: z.literal(musicModels.murekaInstrumental),
      prompt: words.optional(),
      extra: z.strictObject({ format, n, instrumentalId: id.optional() }),
    }),
  ])
  .refine(
    body => !('lyrics' in body && body.lyrics && 'audioUrl' in body.extra && !body.extra.coverFeatureId),
    'Cover mode requires dtw_result, beat_result, and audio_duration',
  )
  .refine(body => {
    const { extra } = body;
    const goesByPiece = 'referenceId' in extra || 'instrumentalId' in extra;
    return !('n' in extra) || goesByPiece !== ('prompt' in body && body.prompt !== undefined);
  }, 'prompt: takes the place of an uploaded piece, and is needed without one');

type MusicBody = z.output<typeof musicRequest>;

const soundsOf = (body: MusicBody) => ('audioUrl' in body.extra ? [body.extra.audioUrl] : []);

/** The description and the lyrics in a song's request. */
function wordsOf(body: MusicBody): { description: string; lyrics: string | undefined } {
  if (body.model === musicModels.sunoCustom) return { description: body.extra.tags, lyrics: body.prompt };
  if (body.model === musicModels.sunoSingle) {
    const { description, make_instrumental: isInstrumental } = body.extra;
    return { description, lyrics: isInstrumental === 'true' ? undefined : '' };
  }
  return {
    description: ('prompt' in body && body.prompt) || '',
    lyrics: 'lyrics' in body ? body.lyrics : undefined,
  };
}

/** The services of the music workbench. Songs that are ordered like speech come from the speech's own route. */
export function addMusicRoutes(context: SandboxContext): void {
  const { addSubmission, media, tasks, texts } = context;
  texts.on(answerSongwriter);

  /** Ids have more digits than a number holds. */
  const newFileId = () =>
    `9${String(Date.now()).padStart(14, '0')}${String(tasks.list().length).padStart(4, '0')}`;

  const isKnown = (file: string) =>
    tasks
      .outcomes()
      .some(outcome => Array.isArray(outcome) && outcome.some(({ file: known }) => known === file));

  function checkFiles({ extra }: MusicBody) {
    for (const [name, file] of Object.entries(extra)) {
      // A price is asked for before there is a file.
      if (name.endsWith('Id') && !isKnown(String(file)))
        throw new Refusal(`extra.${name}: no file ${file} was uploaded`);
    }
  }

  function upload(body: MusicBody, { path }: SandboxRequest) {
    const file = newFileId();
    const text =
      body.model === musicModels.murekaUpload ? `{"file_id": ${file}}` : JSON.stringify({ id: file });
    return tasks.start(path, body, '', { outcome: [{ text, file }] });
  }

  function songFor(body: MusicBody, { origin }: SandboxRequest, index: number): string {
    if (body.model === musicModels.minimaxCover) {
      const sound = media.keepSent(body.extra.audioUrl);
      return media.add(origin, 'mp3', 'remix', { sound, prompt: body.prompt });
    }
    const song = songOf({ ...wordsOf(body), body, tasks });
    return media.add(origin, 'mp3', 'song', { ...song, prompt: song.prompt + index });
  }

  function sing(body: MusicBody, asked: SandboxRequest) {
    const isSuno = body.model === musicModels.sunoCustom || body.model === musicModels.sunoSingle;
    const count = 'n' in body.extra ? body.extra.n : isSuno ? 2 : 1;
    const urls = Array.from({ length: count }, (_, index) => songFor(body, asked, index));
    return tasks.start(asked.path, body, urls[0] ?? '', { outcome: urls.map(url => ({ url })) });
  }

  addSubmission<MusicBody>('POST /runninghub/v1/text-to-music', {
    schema: musicRequest,
    references: soundsOf,
    inspect: body => checkMedia({ media }, soundsOf(body), heard[body.model] ?? {}),
    price: body => priceOf(body) * ('n' in body.extra ? body.extra.n : 1),
    answer(body, asked) {
      checkFiles(body);
      const isUpload =
        body.model === musicModels.murekaUpload || body.model === musicModels.minimaxCoverPreprocess;
      const task = isUpload ? upload(body, asked) : sing(body, asked);
      return json({ data: task.id });
    },
  });
}
