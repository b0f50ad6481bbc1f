import { z } from 'zod';
import { frameOf } from '../media/frame';
import { Refusal } from '../refusal';
import { json, type SandboxRequest } from '../router';
import type { SandboxContext } from '../server';
import { type AddSubmission, requireKey } from '../submissions';
import { startVideoTask } from './videoResult';

const videoRequest = z.looseObject({
  model: z.string().min(1),
  prompt: z.string().min(1),
  /** Text in a form, a number in JSON. */
  seconds: z.coerce.number().min(1).max(60).default(8),
  size: z
    .string()
    .regex(/^\d+x\d+$/, 'must look like "16x9" or "1280x720"')
    .default('16x9'),
  input_reference: z.array(z.instanceof(File)).default([]),
});

type VideoRequest = z.output<typeof videoRequest>;

const words = { queued: 'queued', running: 'in_progress', succeeded: 'completed', failed: 'failed' };

/** The video API: a form or JSON starts a video, which is then asked for by its id. */
export function addVideoRoutes(context: SandboxContext, addSubmission: AddSubmission): void {
  const { router, tasks } = context;

  function stateOf(request: SandboxRequest, id: string) {
    requireKey(request);
    const state = tasks.look(id);
    if (!state) throw new Refusal('video: is unknown', 404, 'video_not_found');
    return state;
  }

  addSubmission<VideoRequest>('POST /v1/videos', {
    schema: videoRequest,
    price: ({ seconds }) => 0.1 * seconds,
    answer: (body, request) => {
      const { prompt, seconds, size, input_reference: references } = body;
      const clip = { ...frameOf(size, size), seconds, sound: true, prompt, references: references.length };
      const { id } = startVideoTask(context, request, body, clip, 'video_');
      return json({ id, object: 'video', status: 'queued', progress: 0 });
    },
  });

  router.on('GET /v1/videos/:id', request => {
    const id = request.params.id ?? '';
    const { phase, progress, failure } = stateOf(request, id);
    const error = failure && { message: failure, code: 'generation_failed' };
    return json({ id, object: 'video', status: words[phase], progress, ...(error && { error }) });
  });

  // Players and downloads bring no key.
  router.on('GET /v1/videos/:id/content', request => {
    const state = tasks.look(request.params.id ?? '');
    if (state?.phase !== 'succeeded') return { status: 404 };
    return { status: 302, headers: { location: state.task.url } };
  });

  router.on('GET /v1/video/query', request => {
    const id = request.query.get('id') ?? '';
    const { task, phase, progress, failure } = stateOf(request, id);
    return json({
      id,
      status: words[phase],
      progress,
      ...(phase === 'succeeded' && { video_url: task.url }),
      ...(failure && { error_msg: failure }),
    });
  });
}
