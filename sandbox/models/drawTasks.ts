import { z } from 'zod';
import type { SandboxContext } from '../context';
import { json } from '../router';
import type { AddSubmission } from '../submissions';
import { startPictures, wishOf } from './imageResult';
import { findTask } from './videoResult';

const drawRequest = z.strictObject({
  model: z.string().startsWith('nano-banana'),
  prompt: z.string().min(1),
  aspectRatio: z.string().min(1),
  imageSize: z.enum(['1K', '2K', '4K']),
  urls: z.array(z.url()).min(1).optional(),
  temperature: z.number().optional(),
  webHook: z.literal('-1'),
  shutProgress: z.literal(false),
});

/** Images that are made as tasks, and the path on which every image task is asked for. */
export function addDrawRoutes(context: SandboxContext, addSubmission: AddSubmission): void {
  addSubmission<z.output<typeof drawRequest>>('POST /v1/draw/nano-banana', {
    schema: drawRequest,
    references: ({ urls = [] }) => urls,
    price: () => 0.05,
    answer: (body, request) => {
      const { urls: image, ...fields } = body;
      const source = context.media.keepSent(image?.[0]);
      const wish = { ...wishOf({ ...fields, image }), source };
      return json({ code: 0, data: { task_id: startPictures(context, request, body, wish).task.id } });
    },
  });

  context.router.on('POST /v1/draw/result', request => {
    const { id } = request.json<{ id?: string }>();
    const { task, phase, progress, failure } = findTask(context, request, id);
    return json({
      id,
      status: phase,
      progress,
      results: phase === 'succeeded' ? [{ url: task.url }] : [],
      ...(failure && { error: { message: failure } }),
    });
  });
}
