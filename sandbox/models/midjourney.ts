import { z } from 'zod';
import type { SandboxContext } from '../context';
import { frameOf } from '../media/frame';
import { loadSharp, makePicture, type PictureWish } from '../media/picture';
import { Refusal } from '../refusal';
import { json, type SandboxRequest } from '../router';
import { type AddSubmission, requireKey } from '../submissions';

const prompt = z.string().min(1);
const empty = z.literal('');

/** The maker's gateway takes the prompt alone; the product's takes references and notices too. */
const imagineRequest = z.union([
  z.strictObject({ prompt: prompt.regex(/--(v|version|niji)\b/, 'names no version') }),
  z.strictObject({
    botType: z.enum(['MID_JOURNEY', 'NIJI_JOURNEY']),
    prompt,
    base64Array: z.array(z.string().startsWith('data:image/')).max(5),
    notifyHook: empty,
    state: empty,
  }),
]);

const actionRequest = z.strictObject({
  chooseSameChannel: z.literal(false),
  customId: z.string().min(1),
  taskId: z.string().min(1),
  notifyHook: empty,
  state: empty,
});

type ImagineRequest = z.output<typeof imagineRequest>;

/** Four pictures as one, as the model makes them. */
async function makeGrid(wish: PictureWish): Promise<Buffer> {
  const [width, height] = [Math.floor(wish.width / 2), Math.floor(wish.height / 2)];
  const cells = await Promise.all(
    [0, 1, 2, 3].map(async index => ({
      input: await makePicture({ ...wish, width, height, index }),
      left: (index % 2) * width,
      top: Math.floor(index / 2) * height,
    })),
  );
  const background = '#000';
  const sharp = await loadSharp();
  return sharp({ create: { width: width * 2, height: height * 2, channels: 3, background } })
    .composite(cells)
    .png()
    .toBuffer();
}

const buttons = ['U1', 'U2', 'U3', 'U4', 'V1', 'V2', 'V3', 'V4'].map(label => ({
  customId: `MJ::JOB::${label}`,
  label,
}));

const words = { queued: 'SUBMITTED', running: 'IN_PROGRESS', succeeded: 'SUCCESS', failed: 'FAILURE' };

/** Midjourney behind its task relay: four pictures for a prompt, and actions on them. */
export function addMidjourneyRoutes(context: SandboxContext, addSubmission: AddSubmission): void {
  const { router, tasks, media } = context;
  /** The single pictures of tasks that answer with them. */
  const singles = new Map<string, string[]>();

  function start(request: SandboxRequest, body: unknown, wish: PictureWish, isGrid: boolean) {
    const url = media.add(request.origin, 'png', { ...wish, isGrid }, isGrid ? makeGrid : makePicture);
    return tasks.start(request.path, body, url);
  }

  addSubmission<ImagineRequest>('POST /mj/submit/imagine', {
    schema: imagineRequest,
    // What the relay refuses costs nothing, though its answer is no HTTP error.
    price: ({ prompt }) => (prompt.includes('banned') ? 0 : 0.3),
    answer: (body, request) => {
      if (body.prompt.includes('banned')) {
        return json({ code: 24, description: 'banned prompt', properties: { bannedWord: 'banned' } });
      }
      const ratio = /--ar (\d+:\d+)/.exec(body.prompt)?.[1] ?? '1:1';
      const references = 'base64Array' in body ? body.base64Array.length : 0;
      const wish = { ...frameOf('2k', ratio), prompt: body.prompt, references };
      const { id } = start(request, body, wish, true);
      if (!('botType' in body)) {
        const wishes = [0, 1, 2, 3].map(index => ({ ...wish, ...frameOf('1k', ratio), index }));
        singles.set(
          id,
          wishes.map(one => media.add(request.origin, 'png', one, makePicture)),
        );
      }
      return json({ code: 1, description: '提交成功', result: id });
    },
  });

  addSubmission('POST /mj/submit/action', {
    schema: actionRequest,
    // Enlarging one picture of the four is less work than four new ones.
    price: ({ customId }) => (customId.includes('::U') ? 0.1 : 0.3),
    answer(body, request) {
      if (!tasks.look(body.taskId)) throw new Refusal('taskId: the task has expired', 400, 'upstream_error');
      const wish = { ...frameOf('2k', '1:1'), prompt: body.customId, references: 0 };
      return json({ code: 1, result: start(request, body, wish, !body.customId.includes('::U')).id });
    },
  });

  router.on('GET /mj/task/:id/fetch', request => {
    requireKey(request);
    const id = request.params.id ?? '';
    const state = tasks.look(id);
    if (!state) throw new Refusal('task: is unknown', 404, 'task_not_found');
    const { task, phase, progress, failure } = state;
    const urls = singles.get(id)?.map(url => ({ url }));
    return json({
      id,
      status: words[phase],
      progress: `${progress}%`,
      ...(phase === 'succeeded' && { imageUrl: task.url, buttons, ...(urls && { imageUrls: urls }) }),
      ...(failure && { failReason: failure }),
    });
  });
}
