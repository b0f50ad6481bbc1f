import { z } from 'zod';
import { minimaxH3Models } from '@/models/video/upstreamModels';
import type { SandboxContext } from '../context';
import { frameOf, shapeFrom } from '../media/frame';
import { json } from '../router';
import type { AddSubmission } from '../submissions';
import { findTask, startVideoTask } from './videoResult';

const address = z.string().min(1);
const addresses = z.array(address).min(1);

const generationRequest = z
  .strictObject({
    model: z.enum(Object.values(minimaxH3Models)),
    prompt: z.string(),
    duration: z.number().int().min(4).max(15),
    size: z.enum(['768P', '1080P']),
    image: address.optional(),
    metadata: z.strictObject({
      ratio: z.enum(['adaptive', '16:9', '4:3', '1:1', '3:4', '9:16', '21:9']),
      last_frame_image: address.optional(),
      reference_image: addresses.optional(),
      reference_video: addresses.max(3).optional(),
      reference_audio: addresses.max(3).optional(),
      input_video_seconds: z.number().int().min(1).max(45).optional(),
    }),
  })
  .superRefine(({ image, metadata }, check) => {
    const refuse = (path: string[], message: string) => check.addIssue({ code: 'custom', path, message });
    const hasReferences = [metadata.reference_image, metadata.reference_video, metadata.reference_audio].some(
      Boolean,
    );
    if (image && hasReferences) refuse(['image'], 'a first frame excludes references');
    if (!image && metadata.last_frame_image) refuse(['image'], 'a last frame needs a first one');
    if (metadata.input_video_seconds && !metadata.reference_video) {
      refuse(['metadata', 'input_video_seconds'], 'there is no reference video');
    }
  });

type GenerationRequest = z.output<typeof generationRequest>;

const referencesOf = ({ image, metadata }: GenerationRequest) =>
  [
    image,
    metadata.last_frame_image,
    ...(metadata.reference_image ?? []),
    ...(metadata.reference_video ?? []),
    ...(metadata.reference_audio ?? []),
  ].filter(reference => reference !== undefined);

const words = { queued: 'QUEUED', running: 'IN_PROGRESS', succeeded: 'SUCCESS', failed: 'FAILURE' };

/** The maker's gateway answers some video models on a path of their own. */
export function addVideoGenerationRoutes(context: SandboxContext, addSubmission: AddSubmission): void {
  addSubmission<GenerationRequest>('POST /v1/video/generations', {
    schema: generationRequest,
    references: referencesOf,
    price: ({ duration, metadata }) => 0.1 * (duration + (metadata.input_video_seconds ?? 0)),
    answer: (body, request) => {
      const { size, metadata, duration: seconds, prompt } = body;
      const references = referencesOf(body);
      const clip = {
        ...frameOf(size, metadata.ratio),
        seconds,
        sound: true,
        prompt,
        references: references.length,
        shapedAs: shapeFrom(metadata.ratio, ...references),
      };
      return json({ task_id: startVideoTask(context, request, body, clip).id });
    },
  });

  context.router.on('GET /v1/video/generations/:id', request => {
    const { task, phase, progress, failure } = findTask(context, request);
    return json({
      data: {
        status: words[phase],
        progress: `${progress}%`,
        ...(phase === 'succeeded' && { result_url: task.url }),
        ...(failure && { fail_reason: failure }),
      },
    });
  });
}
