import { node } from '@tests/builders/canvas';
import { stubSettingsStore } from '@tests/builders/settingsStore';
import { describe, expect, it, vi } from 'vitest';
import { settingsKeys } from '@/common/settings';
import { markOutcomeUnknown } from '@/models/transport/deliveryOutcome';
import { callMarketplaceApi } from '@/platform/marketplaceApi';
import { settleNodeTaskTelemetry as settle } from '@/platform/telemetry/taskTelemetry';
import { mediumKey, rememberLink } from '@/storage/media/mediumKey';
import { buildNodeErrorState } from './errors';
import { isMadeFrom } from './isMadeFrom';
import { createSpendBatcher, sendRebateReport, startReportRetries } from './reports';
import { isSamePicture } from './samePicture';
import { collectAssetHashes, collectTemplateIds } from './settlement';
import { splitThinking } from './splitThinking';

vi.mock('@/platform/telemetry/taskTelemetry');
vi.mock('@/platform/marketplaceApi');

describe('the error of a node', () => {
  it.each<[string, unknown, object]>([
    ['nothing', undefined, { errorMessage: '生成失败', errorClass: 'UNKNOWN' }],
    ['a text', '磁盘已满', { errorMessage: '磁盘已满', errorRawMessage: undefined }],
    [
      'a reply',
      { status: 429, data: { message: 'slow down' } },
      { errorRawMessage: 'slow down', errorClass: 'RATE_LIMIT' },
    ],
    ['a review', new Error('真人素材未通过'), { errorMessage: expect.stringMatching(/（素材送审时）$/) }],
    [
      'an order of unknown fate',
      markOutcomeUnknown(new Error('提交任务失败：UND_ERR_SOCKET')),
      { errorMessage: '网络中断，不确定是否已扣费。请先查看消费记录，再重试。' },
    ],
    ['a lost poll', new Error('查询任务失败：无法连接服务'), { errorStage: '查询任务' }],
  ])('is made of %s', (_, error, expected) => {
    expect(buildNodeErrorState(error)).toMatchObject({ status: 'error', ...expected });
  });

  it('holds no key, and ends the task only when it is named', () => {
    const settleNodeTaskTelemetry = vi.mocked(settle);
    const key = 'sk-0123456789abcdef';
    const error = Object.assign(new Error(`bad ${key}`), { status: 401, data: { sent: `Bearer ${key}` } });
    const states = [buildNodeErrorState(error), buildNodeErrorState(error, undefined, { nodeId: 'n' })];
    expect(settleNodeTaskTelemetry.mock.calls).toMatchObject([
      ['n', { status: 'failed', errorCode: 'HTTP_401' }],
    ]);
    expect(JSON.stringify([states, settleNodeTaskTelemetry.mock.calls])).not.toContain(key);
  });
});

const hash = 'a'.repeat(64);

it.each([
  [`asset://${hash}.png`, `asset://${hash}.jpg`, true],
  ['asset:///home/li.wei/a.png', 'asset:///home/li.wei/b.png', false],
  [`data:image/png;base64,${'A'.repeat(200)}B`, `data:image/png;base64,${'A'.repeat(200)}C`, false],
])('compares %s', (a, b, isSame) => expect(isSamePicture(a, b)).toBe(isSame));

it('knows a picture by its link and by its file, also where files are named by their bytes alone', () => {
  stubSettingsStore();
  const [link, other] = ['https://cdn.example/a.png?sign=1', 'https://cdn.example/b.png'];
  const file = `asset://${hash}`;
  expect(isSamePicture(link, file)).toBe(false);
  rememberLink(link, file);
  expect(isSamePicture(link, file)).toBe(true);
  expect(isSamePicture(other, file)).toBe(false);
  expect(isSamePicture(`${file}.png`, link)).toBe(true);
  expect(mediumKey(file)).toBe(mediumKey(link));
  for (const extension of ['png', 'jpg', 'webp']) {
    const named = `asset:///work/1767000000000_node_${mediumKey(link)}.${extension}`;
    expect(isSamePicture(named, link)).toBe(true);
  }
});

it.each([
  ['<think>plan</think> answer', 'plan', 'answer', true],
  ['a<think x>1</think>b<think>2', '12', 'ab', true],
  ['a<think', '<think', 'a', true],
  ['<think>', '', '', true],
  ['answer</THINK>', '', 'answer', false],
  ['plan</think>\nanswer', 'plan', 'answer', true],
  ['<thinking-cap>red</thinking-cap>', '', '<thinking-cap>red</thinking-cap>', false],
])('splits %s', (text, reasoning, answer, hasThinking) => {
  expect(splitThinking(text)).toEqual({ reasoning, answer, hasThinking });
});

it('names the templates and assets behind a result, each once', () => {
  const nodes = [
    node('a', { fromTemplate: true, templateId: 't2', hash: hash.toUpperCase() }),
    node('b', { templateId: 'not placed', hash }),
    node('c', { hash: 'short' }),
  ];
  const result = {
    mktTemplateIds: ['t1'],
    refNodeIds: ['a', 'gone'],
    references: [{ nodeId: 'b' }, { nodeId: 'c' }],
  };
  expect(collectTemplateIds(result, nodes)).toEqual(['t1', 't2']);
  expect(collectAssetHashes(result, nodes)).toEqual([hash]);
  expect(collectAssetHashes({}, nodes)).toBeUndefined();
});

it('sends ten spend records at once and the rest later, and keeps what did not arrive', async () => {
  vi.useFakeTimers();
  const send = vi.fn().mockResolvedValueOnce(undefined).mockRejectedValue({ code: 'NETWORK_ERROR' });
  const enqueue = vi.fn();
  const { record } = createSpendBatcher({ send, enqueue });
  for (let at = 0; at < 11; at++)
    record({ generation_ref: `r${at}`, system_id: '1', category: 'image', model_name: 'm', at });
  expect(send.mock.calls.map(([records]) => records.length)).toEqual([10]);
  await vi.advanceTimersByTimeAsync(3000);
  vi.useRealTimers();
  expect(enqueue.mock.calls).toMatchObject([[{ generation_ref: 'r10' }, 'transient']]);
});

it('a rebate that had to wait is reported in the name of the account that owes it', async () => {
  const settings = stubSettingsStore();
  const send = vi.mocked(callMarketplaceApi).mockRejectedValueOnce(new Error('offline'));
  settings.set(settingsKeys.accountId, '7');
  await sendRebateReport({ generation_ref: 'r', template_ids: ['t'] }, true);
  settings.set(settingsKeys.accountId, '8');
  startReportRetries()();
  await vi.waitFor(() => expect(settings.get(settingsKeys.rebateOutbox)).toContain('"r"'));
  expect(send).toHaveBeenCalledOnce();
  settings.set(settingsKeys.accountId, '7');
  // The last look may still be under way.
  await vi.waitFor(() => {
    startReportRetries()();
    expect(send.mock.lastCall?.[2]).toEqual({ generation_ref: 'r', template_ids: ['t'] });
    expect(settings.get(settingsKeys.rebateOutbox)).toBe('[]');
  });
  vi.unstubAllGlobals();
});

it('tells whether a result is made from what stands there now', () => {
  const hash = 'a'.repeat(64);
  const made = { text: '雨夜', voice: null, media: [`asset://${hash}`], size: { width: 3 } };
  expect(
    isMadeFrom(made, { size: { width: 3, height: undefined }, media: [`asset://${hash}.png`], text: '雨夜' }),
  ).toBe(true);
  for (const now of [
    { ...made, text: '晴天' },
    { ...made, voice: '女声' },
    { ...made, media: [] },
    undefined,
  ])
    expect(isMadeFrom(made, now)).toBe(false);
  expect(isMadeFrom('/三视图', '三视图')).toBe(false);
});
