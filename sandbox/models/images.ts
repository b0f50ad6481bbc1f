import { z } from 'zod';
import { frameOf } from '../media/frame';
import { makePicture, type PictureWish } from '../media/picture';
import { Refusal } from '../refusal';
import { json } from '../router';
import type { SandboxContext } from '../server';
import { type AddSubmission, requireKey } from '../submissions';

const imageRequest = z.looseObject({
  model: z.string().min(1),
  prompt: z.string().min(1),
  n: z.number().int().min(1).max(10).default(1),
  size: z.string().optional(),
  aspect_ratio: z.string().optional(),
  image: z.union([z.string(), z.array(z.string())]).optional(),
  urls: z.array(z.string()).optional(),
  response_format: z.enum(['url', 'b64_json']).default('url'),
  output_format: z.enum(['png', 'jpeg', 'webp']).default('png'),
});

type ImageRequest = z.output<typeof imageRequest>;

const referencesOf = ({ image = [], urls = [] }: ImageRequest) => [...[image].flat(), ...urls];

function pictureOf(body: ImageRequest, index: number): PictureWish {
  const { prompt, size, aspect_ratio: ratio = '1:1', output_format: format } = body;
  return { ...frameOf(size ?? '1k', ratio), prompt, references: referencesOf(body).length, index, format };
}

/** The images API, and the result path for images that are made as tasks. */
export function addImageRoutes(context: SandboxContext, addSubmission: AddSubmission): void {
  const { router, tasks, media } = context;

  addSubmission<ImageRequest>('POST /v1/images/generations', {
    schema: imageRequest,
    // Embedded pictures travel in the body itself.
    references: body => referencesOf(body).filter(reference => !reference.startsWith('data:image/')),
    price: ({ n }) => 0.04 * n,
    answer: async (body, request) => {
      const pictures = Array.from({ length: body.n }, (_, index) => pictureOf(body, index));
      const data = await Promise.all(
        pictures.map(async picture => {
          if (body.response_format === 'url') {
            return { url: media.add(request.origin, picture.format ?? 'png', picture, makePicture) };
          }
          return { b64_json: (await makePicture(picture)).toString('base64') };
        }),
      );
      return json({ created: Math.floor(Date.now() / 1000), output_format: body.output_format, data });
    },
  });

  router.on('POST /v1/draw/result', request => {
    requireKey(request);
    const { id = '' } = request.json<{ id?: string }>();
    const state = tasks.look(id);
    if (!state) throw new Refusal('id: the task is unknown', 404, 'task_not_found');
    const { task, phase, progress, failure } = state;
    return json({
      id,
      status: phase,
      progress,
      results: phase === 'succeeded' ? [{ url: task.url }] : [],
      ...(failure && { error: { message: failure } }),
    });
  });
}
