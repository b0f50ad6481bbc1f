import { z } from 'zod';
import type { SandboxContext } from '../context';
import { makePicture } from '../media/picture';
import { checkBody, Refusal } from '../refusal';
import { fingerprint, json } from '../router';
import { type AddSubmission, requireKey } from '../submissions';
import { addKlingTaskQuery } from './klingVideos';
import { startVideoTask } from './videoResult';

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
  const sessions = new Set<string>();

  context.router.on('POST /kling/v1/videos/identify-face', request => {
    requireKey(request);
    const session_id = fingerprint(checkBody(video, request.json()));
    sessions.add(session_id);
    const face_data = faceIds.map((face_id, place) => {
      const portrait = { width: 128, height: 128, prompt: `人脸 ${place + 1}`, references: 0 };
      const face_image = context.media.add(request.origin, 'png', portrait, makePicture);
      return { face_id, face_image, start_time: 0, end_time: 5000 };
    });
    return json({ code: 0, message: 'SUCCEED', data: { session_id, face_data } });
  });

  const path = '/kling/v1/videos/advanced-lip-sync';
  addSubmission(`POST ${path}`, {
    schema: order,
    references: ({ face_choose: [face] }) => [face.sound_file],
    price: body => 0.05 * secondsOf(body),
    answer(body, request) {
      if (!sessions.has(body.session_id)) throw new Refusal('session_id: is unknown');
      const clip = {
        width: 640,
        height: 360,
        seconds: secondsOf(body),
        sound: true,
        prompt: '对口型',
        references: 2,
      };
      const { id } = startVideoTask(context, request, body, clip);
      return json({ code: 0, message: 'SUCCEED', data: { task_id: id, task_status: 'submitted' } });
    },
  });
  addKlingTaskQuery(context, path);
}
