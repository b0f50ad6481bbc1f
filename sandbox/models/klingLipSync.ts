import { z } from 'zod';
import type { SandboxContext } from '../context';
import { checkBody } from '../refusal';
import { json } from '../router';
import { type AddSubmission, requireKey } from '../submissions';
import { filmOfSession, findFaces, portraitOf } from './faceSessions';
import { addKlingTaskQuery } from './klingVideos';
import { startTalkingHead } from './videoResult';

const name = z.string().min(1);
const milliseconds = z.number().int().min(0);
const volume = z.number().min(0).max(2);

const video = z.union([
  z.strictObject({ video_id: name }),
  z.strictObject({ video_url: z.url({ protocol: /^https?$/ }) }),
]);

/** Every video shows these. */
const faceIds = ['0', '1'];

const faceChoice = z
  .strictObject({
    face_id: z.enum(faceIds),
    audio_id: name.optional(),
    sound_file: name.optional(),
    sound_start_time: milliseconds,
    sound_end_time: milliseconds,
    sound_insert_time: milliseconds,
    sound_volume: volume,
    original_audio_volume: volume,
  })
  .refine(face => !face.audio_id !== !face.sound_file, 'takes one of audio_id and sound_file')
  .refine(face => face.sound_end_time > face.sound_start_time, 'sound_end_time: is not after the start');

const order = z.strictObject({
  session_id: name,
  face_choose: z.tuple([faceChoice]),
  external_task_id: name.optional(),
  callback_url: z.url().optional(),
});

const secondsOf = ({ face_choose: [face] }: z.output<typeof order>) =>
  Math.ceil((face.sound_end_time - face.sound_start_time) / 1000);

/** Kling's own lip-sync: a session with the faces of a video, then a task in which one of them speaks. */
export function addKlingLipSyncRoutes(context: SandboxContext, addSubmission: AddSubmission): void {
  context.router.on('POST /kling/v1/videos/identify-face', request => {
    requireKey(request);
    const given = checkBody(video, request.json());
    const film = 'video_url' in given ? given.video_url : context.tasks.look(given.video_id)?.task.url;
    const { session: session_id, count } = findFaces(context, request.path, film, faceIds.length);
    const face_data = faceIds.slice(0, count).map((face_id, place) => ({
      face_id,
      face_image: portraitOf(context, request.origin, place),
      start_time: 0,
      end_time: 5000,
    }));
    return json({ code: 0, message: 'SUCCEED', data: { session_id, face_data } });
  });

  const path = '/kling/v1/videos/advanced-lip-sync';
  addSubmission(`POST ${path}`, {
    schema: order,
    references: ({ face_choose: [face] }) => [face.sound_file],
    price: body => 0.05 * secondsOf(body),
    answer(body, request) {
      const [{ sound_start_time: from, sound_end_time: to, sound_file: sound }] = body.face_choose;
      const wish = {
        width: 640,
        height: 360,
        film: filmOfSession(context, body.session_id, from, to),
        sound: context.media.keepSent(
          sound && /^https?:/.test(sound) ? sound : sound && `data:audio/mpeg;base64,${sound}`,
        ),
        from: from / 1000,
        seconds: (to - from) / 1000,
        prompt: '对口型',
      };
      const { id } = startTalkingHead(context, request, body, wish);
      return json({ code: 0, message: 'SUCCEED', data: { task_id: id, task_status: 'submitted' } });
    },
  });
  addKlingTaskQuery(context, path);
}
