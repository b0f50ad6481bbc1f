import { z } from 'zod';
import { grokVideoModels, veoUnifiedModels } from '@/models/video/upstreamModels';
import type { SandboxContext } from '../context';
import { frameOf } from '../media/frame';
import { json } from '../router';
import type { AddSubmission } from '../submissions';
import { startVideoTask } from './videoResult';

const shared = { prompt: z.string().min(1), images: z.array(z.string().min(1)).min(1).optional() };

const createRequest = z.discriminatedUnion('model', [
  z.strictObject({
    ...shared,
    model: z.enum([...Object.keys(veoUnifiedModels), ...Object.values(veoUnifiedModels)]),
    enhance_prompt: z.boolean(),
    enable_upsample: z.boolean(),
    aspect_ratio: z.enum(['16:9', '9:16']),
    images: shared.images.pipe(z.array(z.string()).max(3).optional()),
  }),
  z.strictObject({
    ...shared,
    model: z.enum(grokVideoModels),
    aspect_ratio: z.enum(['3:2', '2:3', '1:1', '16:9', '9:16']),
    size: z.enum(['480P', '720P', '1080P']),
    duration: z.number().int().min(1).max(30).optional(),
  }),
]);

type CreateRequest = z.output<typeof createRequest>;

const secondsOf = (body: CreateRequest) => ('duration' in body && body.duration) || 8;

/** A route whose one form of request serves several video models. Its tasks are asked for on the query path. */
export function addVideoCreateRoutes(context: SandboxContext, addSubmission: AddSubmission): void {
  addSubmission<CreateRequest>('POST /v1/video/create', {
    schema: createRequest,
    references: ({ images = [] }) => images,
    price: body => 0.1 * secondsOf(body),
    answer: (body, request) => {
      const { prompt, aspect_ratio: ratio, images = [] } = body;
      const size = 'size' in body ? body.size : '720P';
      const frame = frameOf(size, ratio);
      const clip = { ...frame, seconds: secondsOf(body), sound: true, prompt, references: images.length };
      const { id } = startVideoTask(context, request, body, clip);
      return json({ id, status: 'pending' });
    },
  });
}
