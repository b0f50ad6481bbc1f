import { z } from 'zod';
import { parloSeedanceModels } from '@/models/video/upstreamModels';
import { frameOf } from '../media/frame';
import { Refusal } from '../refusal';
import { json } from '../router';
import type { SandboxContext } from '../server';
import { type AddSubmission, requireKey } from '../submissions';
import { arkContent, arkSettings, checkRoles, mediaOf } from './arkContent';
import { startVideoTask } from './videoResult';

const arkRequest = z
  .strictObject({
    model: z.enum(Object.values(parloSeedanceModels)),
    content: arkContent,
    ...arkSettings,
  })
  .refine(({ content }) => content[0]?.type === 'text', 'content: the text stands first')
  .superRefine(({ content }, check) => checkRoles(content, check));

type ArkRequest = z.output<typeof arkRequest>;

const path = '/volc/v1/contents/generations/tasks';

/** The Ark platform's tasks, as the gateway relays them. */
export function addArkTaskRoutes(context: SandboxContext, addSubmission: AddSubmission): void {
  addSubmission<ArkRequest>(`POST ${path}`, {
    schema: arkRequest,
    references: ({ content }) => mediaOf(content),
    price: ({ duration = 5 }) => 0.08 * Math.abs(duration),
    answer: (
      { content, resolution, ratio, duration = 5, generate_audio: sound = true, ...body },
      request,
    ) => {
      const billed = request.headers['x-input-video-seconds'];
      if (billed !== undefined && !(Number(billed) > 0)) {
        throw new Refusal(`X-Input-Video-Seconds: "${billed}" is no number of seconds`);
      }
      const references = mediaOf(content).length;
      const prompt = content.map(item => (item.type === 'text' ? item.text : '')).join('');
      const clip = {
        ...frameOf(resolution, ratio),
        seconds: Math.max(duration, 1),
        sound,
        prompt,
        references,
      };
      const { id } = startVideoTask(context, request, { ...body, content, ratio, duration }, clip, 'cgt-');
      return json({ id });
    },
  });

  context.router.on(`GET ${path}/:id`, request => {
    requireKey(request);
    const state = context.tasks.look(request.params.id ?? '');
    if (!state) throw new Refusal('id: the task is unknown', 404, 'task_not_found');
    const { task, phase, failure } = state;
    return json({
      id: task.id,
      status: phase,
      ...(phase === 'succeeded' && { content: { video_url: task.url } }),
      ...(failure && { error: { code: 'generation_failed', message: failure } }),
    });
  });
}
