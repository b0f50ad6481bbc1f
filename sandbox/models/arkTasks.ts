import { z } from 'zod';
import { doubaoSeedanceModels, parloSeedanceModels } from '@/models/video/upstreamModels';
import type { SandboxContext } from '../context';
import { frameOf, shapeFrom } from '../media/frame';
import { Refusal } from '../refusal';
import { json, type SandboxRequest } from '../router';
import { type AddSubmission, resultSecondsOf, type Submission, sourceSecondsOf } from '../submissions';
import { arkContent, arkPlatforms, arkSettings, checkRoles, mediaOf, shapesOf } from './arkContent';
import { checkSeedanceMedia, isTakenForEdit, seedanceRequest } from './arkSeedance';
import { findTask, startVideoTask } from './videoResult';

const arkRequestFor = (model: z.ZodType<string>) =>
  z
    .strictObject({ model, content: arkContent, ...arkSettings })
    .refine(({ content }) => content[0]?.type === 'text', 'content: the text stands first')
    .superRefine(({ content }, check) => checkRoles(content, check));

type ArkRequest = z.output<ReturnType<typeof arkRequestFor>>;

const picture = z.strictObject({
  type: z.literal('image_url'),
  image_url: z.strictObject({ url: z.string().min(1) }),
  role: z.enum(['first_frame', 'last_frame', 'reference_image']).default('first_frame'),
});

/** The older models read their settings as flags behind the prompt. */
const doubaoRequest = z
  .strictObject({
    model: z.enum(doubaoSeedanceModels),
    content: z.tuple([z.strictObject({ type: z.literal('text'), text: z.string().min(1) })], picture),
    generate_audio: z.boolean().default(false),
  })
  .transform((body): unknown => {
    const flag = (name: string) => new RegExp(`--${name} (\\S+)`).exec(body.content[0].text)?.[1];
    return {
      ...body,
      watermark: false,
      resolution: flag('resolution'),
      ratio: flag('ratio'),
      duration: Number(flag('duration') ?? 5),
    };
  })
  .pipe(arkRequestFor(z.string()));

const relayedRequest = arkRequestFor(z.enum(Object.values(parloSeedanceModels)));

/** The Ark platform's tasks: as the gateways relay them, and on its own two addresses. */
export function addArkTaskRoutes(context: SandboxContext, addSubmission: AddSubmission): void {
  const isDoubao = (request: SandboxRequest) => doubaoSeedanceModels.includes(String(request.json().model));
  addTasks(context, addSubmission, '/volc/v1', request =>
    isDoubao(request) ? doubaoRequest : relayedRequest,
  );
  for (const [base, platform] of arkPlatforms) {
    const schema = (request: SandboxRequest) => seedanceRequest(platform, request.json().model);
    addTasks(context, addSubmission, base, schema, body => checkSeedanceMedia(context, body));
  }
}

function addTasks(
  context: SandboxContext,
  addSubmission: AddSubmission,
  base: string,
  schema: Submission<ArkRequest>['schema'],
  inspect?: Submission<ArkRequest>['inspect'],
) {
  const path = `${base}/contents/generations/tasks`;
  addSubmission<ArkRequest>(`POST ${path}`, {
    schema,
    references: ({ content }) => mediaOf(content),
    inspect,
    invalidCode: 'InvalidParameter',
    price: ({ duration = 5 }, request) =>
      0.08 * (resultSecondsOf(duration, request) + sourceSecondsOf(request)),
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
        seconds: resultSecondsOf(duration, request),
        sound,
        prompt,
        references,
        shapedAs: shapeFrom(ratio, ...shapesOf(content)),
      };
      const task = startVideoTask(context, request, { ...body, content, ratio, duration }, clip, 'cgt-');
      if (isTakenForEdit({ ...body, content, ratio })) {
        task.fault = { kind: 'task-fails', path, message: 'InvalidParameter.TaskTypeConstraint' };
      }
      return json({ id: task.id });
    },
  });

  context.router.on(`GET ${path}/:id`, request => {
    const { task, phase, failure } = findTask(context, request);
    return json({
      id: task.id,
      status: phase,
      ...(phase === 'succeeded' && { content: { video_url: task.url } }),
      ...(failure && {
        error: {
          code: failure.startsWith('InvalidParameter') ? failure : 'OutputVideoSensitiveContentDetected',
          message: failure,
        },
      }),
    });
  });
}
