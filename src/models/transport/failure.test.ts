import { expect, it } from 'vitest';
import { installationAddresses } from '@/common/installation';
import { markIfUnknown, markOutcomeUnknown, unmarkOutcome } from './deliveryOutcome';
import { buildHttpError, makeTransportError } from './errors';
import { failureOf, mayBeCharged } from './failure';
import { wrapError } from './wrapError';

const lost = () => markIfUnknown(makeTransportError('submit', 'read ECONNRESET')) as Error;

it('what may be charged stays known behind any words, and in a stored text', () => {
  const wrapped = wrapError(lost(), '第 2 段失败');
  const retold = new Error('挖空补全失败', { cause: lost() });
  const stored = `挖空补全失败：${lost().message}`;
  expect([lost(), wrapped, wrapped.message, retold, stored].map(mayBeCharged)).not.toContain(false);
  expect([new Error('画布没有内容'), undefined, '网络未连接'].map(mayBeCharged)).not.toContain(true);
  // Its task is known by now.
  expect([wrapped, retold].map(error => mayBeCharged(unmarkOutcome(error)))).toEqual([false, false]);
});

it.each([
  [401, '{"error":{"message":"无效的令牌"}}', 'login'],
  [402, '', 'money'],
  [403, '{"error":{"message":"用户额度不足"}}', 'money'],
  // A proxy refuses so too; who pays with an own key is told to look at it.
  [403, '', 'unknown'],
  [413, '<html><head><title>413 Request Entity Too Large</title></head></html>', 'tooLarge'],
  [429, '', 'tooFast'],
  [429, '{"code":"Throttling.AllocationQuota","message":"Allocated quota exceeded"}', 'tooFast'],
  [
    400,
    '{"code":"Arrearage","message":"Access denied, make sure your account is in good standing."}',
    'money',
  ],
  [400, '{"error":{"message":"inappropriate content"}}', 'refused'],
  [503, '<html>', 'service'],
])('%s %s fails for the cause %s', (status, body, cause) => {
  const failure = (base: string) =>
    failureOf(wrapError(buildHttpError('POST', base, status, '', body), '配音'));
  expect(failure('https://gateway.test')).toMatchObject({ cause, payer: 'account' });
  expect(failure(`${installationAddresses().dashScopeBase}/api`)).toMatchObject({
    cause: cause === 'login' || cause === 'unknown' ? 'ownKey' : cause,
    payer: 'aliyun',
  });
});

it('a lost answer names the bill on which it would stand, also from its stored text', () => {
  const { dashScopeBase } = installationAddresses();
  const { message } = markOutcomeUnknown(
    makeTransportError('submit', 'fetch failed', undefined, dashScopeBase),
  );
  expect(failureOf(message)).toMatchObject({ payer: 'aliyun', mayBeCharged: true });
});
