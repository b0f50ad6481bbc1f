import type { Fault } from '@sandbox/faults';
import { startGateways } from '@tests/builders/gateways';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { errorMessage } from '@/common/errors';
import { addLogSink } from '@/common/log';
import { platformHost } from '@/platform/platformHost';
import { order } from '../../../tests/builders/paidOrder';
import { humanizeErrorText } from '../errors/errorText';
import { mediaUrlToBlob } from '../media/loadMedia';
import { mayBeCharged } from '../transport/failure';
import { apiService } from './apiService';

// Polls give up after 40 questions in place of some hundreds.
vi.mock('../tasks/schedule', async importOriginal => {
  const schedule = await importOriginal<typeof import('../tasks/schedule')>();
  const pollUntilDone: typeof schedule.pollUntilDone = options =>
    schedule.pollUntilDone({ ...options, attempts: 40 });
  return { ...schedule, pollUntilDone };
});

const gateways = startGateways();
const lines: string[] = [];
let stopListening = () => {};
beforeAll(() => {
  stopListening = addLogSink((_, tag, message) => lines.push(`${tag} ${message}`));
});
afterAll(() => stopListening());

const wish = (model: string) => ({ model, apiKey: gateways.key, order, prompt: '猫', duration: 5 });
const messages = [{ role: 'user', content: '你好' }] as const;

/** One call of each kind. */
const calls = {
  video: () => apiService.startTavrelVideoTask(wish('parlo-kling-pro')),
  image: () => apiService.generateImage(wish('gpt-image-2')),
  'drawn image': () => apiService.generateImage(wish('nano-banana-pro')),
  'Gemini image': () => apiService.generateImage(wish('gemini-3-pro-image-preview')),
  'Midjourney image': () => apiService.generateImage(wish('midjourney-v6')),
  'Gemini text': () => apiService.callGeminiNative({ ...wish('gemini-3-flash-preview'), messages }),
  text: () => apiService.chatCompletion({ ...wish('deepseek-v3.2'), messages }),
};
const paid = ['video', 'image', 'drawn image', 'Gemini image', 'Midjourney image'] as const;

/** What the user reads. The raw text holds no key either: projects store it. */
function textOf(failure: unknown): string {
  expect(failure).toBeInstanceOf(Error);
  const raw = errorMessage(failure);
  expect(raw + JSON.stringify(failure)).not.toContain(gateways.key);
  const text = humanizeErrorText(failure);
  expect(text).toMatch(/\p{Script=Han}/u);
  expect(text).not.toMatch(/runninghub|https?:|127\.0\.0\.1/i);
  return text;
}

const says = (message: string, code?: string) => ({ error: { message, code } });
const path = '/';

/** How gateways fail, and the advice that the user gets. */
const faults: [name: string, Fault, RegExp][] = [
  ['refused key', { path, kind: 'status', status: 401, body: says('Invalid token') }, /重新登录/],
  [
    'repeated key',
    { path, kind: 'status', status: 401, body: says('bad key sk-practice-0123456789abcdef') },
    /./,
  ],
  ['forbidden', { path, kind: 'status', status: 403, body: says('') }, /更换模型/],
  ['no money', { path, kind: 'status', status: 403, body: says('user quota is not enough') }, /充值/],
  ['rate limit', { path, kind: 'status', status: 429, body: says('Too Many Requests') }, /稍后再试/],
  [
    'rate limit with a time',
    {
      path,
      kind: 'status',
      status: 429,
      headers: { 'retry-after': '7' },
      body: says('retry after 7 seconds'),
    },
    /稍后再试/,
  ],
  [
    'vendor',
    { path, kind: 'status', status: 500, body: says('RunningHub internal error, see https://a.test') },
    /稍后重试|消费记录/,
  ],
  ['proxy page', { path, kind: 'status', status: 502, body: '<html>bad gateway' }, /稍后重试|消费记录/],
  [
    'moderation',
    { path, kind: 'status', status: 400, body: says('x', 'content_policy_violation') },
    /修改提示词/,
  ],
  ['cut before', { path, kind: 'drop-before-answer' }, /网络后重试|消费记录/],
  ['cut after', { path, kind: 'drop-after-accept' }, /网络后重试|消费记录/],
  ['cut inside', { path, kind: 'drop-in-body' }, /网络后重试|消费记录/],
  ['nonsense', { path, kind: 'nonsense' }, /重试/],
];

describe.each(Object.entries(calls))('a %s call', (name, call) => {
  it.each(faults)('that meets a fault says in Chinese what to do next: %s', async (_, fault, advice) => {
    await gateways.fail(fault);
    expect(textOf(await call().catch(error => error))).toMatch(advice);
  });
  if (!paid.includes(name as never)) return;

  it.each(['drop-before-answer', 'drop-after-accept', 'drop-in-body'] as const)(
    'is never sent again when it may have arrived: %s',
    async kind => {
      const before = [(await gateways.tasks()).length, (await gateways.requests()).length] as const;
      await gateways.fail({ path, kind, times: 1 });
      const failure = await call().catch(error => error);
      expect(mayBeCharged(failure)).toBe(true);
      expect(textOf(failure)).toMatch(/先查看消费记录/);
      const accepted = kind === 'drop-before-answer' ? 0 : 1;
      expect((await gateways.tasks()).length - before[0]).toBe(accepted);
      expect((await gateways.requests()).length - before[1]).toBe(accepted);
    },
  );

  // Gemini's pictures take so long that the host sends them, and knows better than the page whether it did.
  it.skipIf(name === 'Gemini image')('is sent once more when it surely never arrived', async () => {
    const before = (await gateways.tasks()).length;
    const refused = 'connect ECONNREFUSED 127.0.0.1:9';
    const road =
      name === 'Midjourney image'
        ? vi.spyOn(globalThis, 'fetch').mockRejectedValueOnce(new TypeError(refused))
        : vi
            .spyOn(platformHost.http, 'apiProxyPost')
            .mockResolvedValueOnce({ success: false, error: refused });
    await expect(call()).resolves.toEqual(expect.any(String));
    road.mockRestore();
    expect((await gateways.tasks()).length - before).toBe(1);
  });
});

it.each([
  ['drawn image', '/v1/draw/result'],
  ['Midjourney image', '/mj/task'],
] as const)('a %s whose gateway refuses to tell about it may have been charged', async (name, questions) => {
  await gateways.fail({ path: questions, kind: 'status', status: 403 });
  expect(textOf(await calls[name]().catch(error => error))).toMatch(/先查看消费记录/);
});

it('a task that never ends, and a result that has expired, say what to do next', async () => {
  await gateways.fail({ path, kind: 'task-never-ends', times: 1 });
  const taskId = await calls.video();
  expect(textOf(await apiService.pollResult(taskId, gateways.key).catch(error => error))).toMatch(
    /重新连接.*不会再扣费/,
  );

  const url = await calls.image();
  await gateways.fail({ path: '/media', kind: 'status', status: 403 });
  expect(textOf(await mediaUrlToBlob(url).catch(error => error))).toMatch(/重新生成/);
});

it('no log line holds the key, also where it travels in the address', () => {
  expect(lines.length).toBeGreaterThan(100);
  expect(lines.filter(line => line.includes(gateways.key))).toEqual([]);
});
