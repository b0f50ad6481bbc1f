import { z } from 'zod';
import type { SandboxContext } from '../context';
import { frameOf } from '../media/frame';
import type { PictureWish } from '../media/picture';
import { Refusal } from '../refusal';
import { json, type SandboxRequest } from '../router';
import type { AddSubmission } from '../submissions';
import { findTask } from './videoResult';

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

const buttons = ['U1', 'U2', 'U3', 'U4', 'V1', 'V2', 'V3', 'V4'].map(label => ({
  customId: `MJ::JOB::${label}`,
  label,
}));

const words = { queued: 'SUBMITTED', running: 'IN_PROGRESS', succeeded: 'SUCCESS', failed: 'FAILURE' };

/** Midjourney behind its task relay: four pictures for a prompt, and actions on them. */
export function addMidjourneyRoutes(context: SandboxContext, addSubmission: AddSubmission): void {
  const { router, tasks, media } = context;
  function start(
    request: SandboxRequest,
    body: unknown,
    wish: PictureWish,
    isGrid: boolean,
    outcome?: string[],
  ) {
    const url = media.add(request.origin, 'png', isGrid ? 'grid' : 'picture', wish);
    return tasks.start(request.path, body, url, { outcome });
  }

  addSubmission<ImagineRequest>('POST /mj/submit/imagine', {
    schema: imagineRequest,
    // A refused prompt costs nothing, though the relay's answer is no HTTP error.
    price: ({ prompt }) => (prompt.includes('banned') ? 0 : 0.3),
    answer: (body, request) => {
      if (body.prompt.includes('banned')) {
        return json({ code: 24, description: 'banned prompt', properties: { bannedWord: 'banned' } });
      }
      const ratio = /--ar (\d+:\d+)/.exec(body.prompt)?.[1] ?? '1:1';
      const references = 'base64Array' in body ? body.base64Array.length : 0;
      const wish = { ...frameOf('2k', ratio), prompt: body.prompt, references };
      // One of the two gateways answers the four single pictures beside the grid.
      const singles = [0, 1, 2, 3].map(index =>
        media.add(request.origin, 'png', 'picture', { ...wish, ...frameOf('1k', ratio), index }),
      );
      const ahead = tasks.list().filter(({ id, path }) => {
        const phase = path === request.path && tasks.look(id)?.phase;
        return phase === 'queued' || phase === 'running';
      }).length;
      const { id } = start(request, body, wish, true, 'botType' in body ? undefined : singles);
      return ahead === 0
        ? json({ code: 1, description: '提交成功', result: id })
        : json({ code: 22, description: `排队中，前面还有${ahead}个任务`, result: id });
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
    const { task, phase, progress, failure } = findTask(context, request);
    const urls = (task.outcome as string[] | undefined)?.map(url => ({ url }));
    return json({
      id: task.id,
      status: words[phase],
      progress: `${progress}%`,
      ...(phase === 'succeeded' && { imageUrl: task.url, buttons, ...(urls && { imageUrls: urls }) }),
      ...(failure && { failReason: failure }),
    });
  });
}
