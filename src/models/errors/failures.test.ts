import type { Fault } from '@sandbox/faults';
import { startGateways } from '@tests/builders/gateways';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { errorMessage } from '@/common/errors';
import { addLogSink } from '@/common/log';
import { pollGatewayTaskUrl, submitGatewayTask } from '../tasks/gatewayTask';
import { pollImageTask } from '../tasks/imageTask';
import { gatewayPost } from '../transport/gateway';
import { humanizeErrorText } from './errorText';

const gateways = startGateways();
const lines: string[] = [];
let stopListening = () => {};
beforeAll(() => {
  stopListening = addLogSink((_, tag, message) => lines.push(`${tag} ${message}`));
});
afterAll(() => stopListening());

const says = (message: string, code?: string) => ({ error: { message, code } });
const path = '/';

/** How gateways fail, and the advice that the user gets. */
it.each<[string, Fault, RegExp]>([
  ['refused key', { path, kind: 'status', status: 401 }, /重新登录/],
  [
    'repeated key',
    { path, kind: 'status', status: 401, body: says(`bad key ${'sk-practice-0123456789abcdef'}`) },
    /./,
  ],
  ['forbidden', { path, kind: 'status', status: 403, body: says('') }, /重新登录/],
  ['no money', { path, kind: 'status', status: 403, body: says('user quota is not enough') }, /充值/],
  ['rate limit', { path, kind: 'status', status: 429, body: says('Too Many Requests') }, /稍后再试/],
  [
    'vendor',
    { path, kind: 'status', status: 500, body: says('RunningHub internal error, see https://a.test') },
    /稍后重试/,
  ],
  ['proxy page', { path, kind: 'status', status: 502, body: '<html>bad gateway' }, /稍后重试/],
  [
    'moderation',
    { path, kind: 'status', status: 400, body: says('x', 'content_policy_violation') },
    /修改提示词/,
  ],
  ['cut before', { path, kind: 'drop-before-answer' }, /核对消费记录.*检查网络后重试/],
  ['cut after', { path, kind: 'drop-after-accept' }, /核对消费记录.*检查网络后重试/],
  ['cut inside', { path, kind: 'drop-in-body' }, /核对消费记录.*检查网络后重试/],
  ['nonsense', { path, kind: 'nonsense' }, /核对消费记录/],
])(
  '%s: a Chinese text that names the next step, without key, vendor or address',
  async (_, fault, advice) => {
    await gateways.fail(fault);
    const body = { model: 'wan-2.6-t2v', prompt: '猫' };
    const failure = await submitGatewayTask(gateways.address, gateways.key, 'text-to-video', body).catch(
      error => error,
    );
    const text = humanizeErrorText(errorMessage(failure), failure);
    expect(text).toMatch(advice);
    expect(text).toMatch(/\p{Script=Han}/u);
    expect(text).not.toMatch(/runninghub|https?:|127\.0\.0\.1/i);
    expect(text + errorMessage(failure) + JSON.stringify(failure)).not.toContain(gateways.key);
  },
);

it('no log line holds the key, also where it travels in the address', async () => {
  await gateways.fail({ path: '/v1beta', kind: 'status', status: 400, body: says('API key not valid') });
  const gemini = gatewayPost(
    `${gateways.address}/v1beta/models/g:generateContent?key=${gateways.key}`,
    gateways.key,
    {},
  );
  const polls = [
    gemini,
    pollImageTask('unknown', gateways.key, gateways.address),
    pollGatewayTaskUrl(gateways.address, gateways.key, 'unknown', 'video'),
  ];
  for (const outcome of await Promise.allSettled(polls)) expect(outcome.status).toBe('rejected');
  expect(lines.length).toBeGreaterThan(20);
  expect(lines.filter(line => line.includes(gateways.key))).toEqual([]);
});
