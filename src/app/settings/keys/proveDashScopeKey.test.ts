/*
 * Checks the message a user reads for each outcome of a key test: accepted, refused, out of funds,
 * in arrears, model not opened and connection lost. The key's text selects the outcome.
 */
import { startGateways } from '@tests/builders/gateways';
import { expect, test } from 'vitest';
import { proveDashScopeKey } from './proveDashScopeKey';

const gateways = startGateways();

test('a test of a DashScope key says what is true of its account', async () => {
  const messageFor = async (key: string) => (await proveDashScopeKey(key)).message;
  expect(await messageFor('sk-practice')).toBe('API Key 验证成功');
  expect(await messageFor('sk-wrong')).toMatch(/^API Key 无效/);
  expect(await messageFor('sk-practice-used-up')).toMatch(/^你的阿里云百炼账户余额或免费额度不足/);
  expect(await messageFor('sk-practice-in-arrears')).toMatch(/^你的阿里云百炼账户余额或免费额度不足/);
  expect(await messageFor('sk-practice-not-open')).toMatch(/^你的阿里云百炼账户还没有开通这个模型/);
  // The key is the one accepted above, so only the dropped connection can explain the different
  // message.
  await gateways.fail({ path: '/dashscope', kind: 'drop-before-answer', times: 1 });
  expect(await messageFor('sk-practice')).toMatch(/^网络错误：/);
});
