import { z } from 'zod';
import type { SandboxContext } from '../context';
import { songSeconds } from '../media/song';
import { Refusal } from '../refusal';
import { fingerprint, json } from '../router';
import { type AddSubmission, requireKey } from '../submissions';
import { findTask } from './videoResult';

const common = { mv: z.string().startsWith('chirp-'), make_instrumental: z.boolean(), prompt: z.string() };
const custom = { ...common, title: z.string().min(1), tags: z.string().min(1).optional() };

const musicRequest = z.union([
  z.strictObject({ ...common, gpt_description_prompt: z.string().min(1) }),
  z.strictObject(custom),
  z.strictObject({
    ...custom,
    task: z.literal('extend'),
    continue_clip_id: z.string().min(1),
    /** Within the song. */
    continue_at: z.number().positive(),
  }),
]);

interface Song {
  clip_id: string;
  audio_url: string;
}

const words = { queued: 'QUEUED', running: 'IN_PROGRESS', succeeded: 'SUCCESS', failed: 'FAILURE' };

const titleOf = (prompt: string) => [...prompt.trim()].slice(0, 10).join('') || '无题';

const lyricsOf = (prompt: string) =>
  `[Verse]\n${prompt}\n把这一刻写进旋律\n\n[Chorus]\n这是一首练习的歌\n唱给${titleOf(prompt)}`;

const answer = (data: unknown) => json({ code: 'success', message: '', data });

/** Songs and lyrics. Like the real service it makes two songs for each request. */
export function addSunoRoutes({ router, tasks, media }: SandboxContext, addSubmission: AddSubmission): void {
  addSubmission('POST /suno/submit/music', {
    schema: musicRequest,
    price: () => 0.1,
    answer(body, { origin, path }) {
      const { prompt, make_instrumental: instrumental } = body;
      const title = 'title' in body ? body.title : titleOf(prompt);
      const lyrics = 'title' in body ? prompt : lyricsOf(prompt);
      const songs = [0, 1].map(index => ({
        clip_id: fingerprint(body, index, tasks.countOf(fingerprint(body))),
        title,
        prompt: instrumental ? '[Instrumental]' : lyrics,
        duration: songSeconds,
        audio_url: media.add(origin, 'mp3', 'song', { prompt: title + prompt, index, instrumental }),
        image_url: media.add(origin, 'png', 'picture', {
          width: 512,
          height: 512,
          prompt: title,
          references: 0,
          index,
        }),
      }));
      return answer(tasks.start(path, body, songs[0]?.audio_url ?? '', { outcome: songs }).id);
    },
  });

  addSubmission('POST /suno/submit/lyrics', {
    schema: z.strictObject({ prompt: z.string().min(1) }),
    price: () => 0.01,
    answer(body, { path }) {
      const outcome = { title: titleOf(body.prompt), text: lyricsOf(body.prompt) };
      return answer(tasks.start(path, body, '', { outcome }).id);
    },
  });

  router.on('GET /suno/fetch/:id', request => {
    const { task, phase, progress, failure = '' } = findTask({ tasks }, request);
    const data = phase === 'succeeded' ? task.outcome : null;
    return answer({
      task_id: task.id,
      status: words[phase],
      progress: `${progress}%`,
      fail_reason: failure,
      data,
    });
  });

  router.on('GET /suno/act/wav/:clip', request => {
    requireKey(request);
    const songs = tasks.outcomes().filter(Array.isArray).flat() as Partial<Song>[];
    const song = songs.find(({ clip_id }) => clip_id === request.params.clip);
    if (!song) throw new Refusal('clip: is unknown', 404, 'clip_not_found');
    return answer(song.audio_url);
  });
}
