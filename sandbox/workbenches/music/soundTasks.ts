import { z } from 'zod';
import { musicModels } from '@/workbenches/music/model/engines';
import type { SandboxContext } from '../../context';
import { json, type SandboxRequest } from '../../router';
import { songOf } from './songOf';

const format = z.literal('mp3');
const prompt = z.string().min(1).max(2000);

/** Songs that are ordered as speech is. */
export const soundTask = z.discriminatedUnion('model', [
  z.strictObject({
    model: z.literal(musicModels.minimaxSong),
    prompt,
    lyrics: z.string().trim().min(1).max(3500),
    extra: z.strictObject({ format }),
  }),
  z.strictObject({
    model: z.literal(musicModels.minimaxInstrumental),
    prompt,
    extra: z.strictObject({ format, isInstrumental: z.literal(true) }),
  }),
]);

export type SoundTask = z.output<typeof soundTask>;

export const isSoundTask = (body: { model: string }): body is SoundTask =>
  body.model === musicModels.minimaxSong || body.model === musicModels.minimaxInstrumental;

export function startSoundTask(
  { media, tasks }: Pick<SandboxContext, 'media' | 'tasks'>,
  body: SoundTask,
  { origin, path }: SandboxRequest,
) {
  const song = songOf({
    description: body.prompt,
    lyrics: 'lyrics' in body ? body.lyrics : undefined,
    body,
    tasks,
  });
  return json({ data: tasks.start(path, body, media.add(origin, 'mp3', 'song', song)).id });
}
