/*
 * Redeems one code against a test site whose answer is broken in a different way each time, and
 * checks the line the user reads. Where the credit went through, the amount must appear even
 * though the answer was lost.
 */
import type { Fault } from '@sandbox/faults';
import { startAccountSite } from '@tests/builders/accountSite';
import { expect, test } from 'vitest';
import { submitPromoCode } from './promoCodes';

const account = await startAccountSite();
const path = '/api/user/topup';

test.each<[string, Fault | undefined, string]>([
  ['comes', undefined, '兑换成功，到账 ¥2.50'],
  [
    'is led elsewhere after the code was credited',
    { path, kind: 'status-after-accept', status: 302, times: 1 },
    '兑换成功，到账 ¥2.50',
  ],
  ['is cut off then', { path, kind: 'drop-in-body', times: 1 }, '兑换成功，到账 ¥2.50'],
  ['never comes, and nothing was credited', { path, kind: 'refuse', times: 1 }, '没有收到兑换结果'],
  [
    'is a refusal',
    { path, kind: 'status', status: 200, body: { success: false, message: '兑换码无效' }, times: 1 },
    '兑换码无效',
  ],
  ['says nothing', { path, kind: 'status', status: 200, body: {}, times: 1 }, '没有收到兑换结果'],
])('a redeem code whose answer %s is judged by the balance', async (_, fault, text) => {
  // The cases share a site and a code, so the code must be made unused again before each.
  account.site.usedCodes.length = 0;
  await account.login();
  if (fault) await account.fail(fault);
  // With secret codes off, the input can only take the redeem route.
  const { line } = await submitPromoCode('LIANXI-2026-0001', false);
  expect(line?.text).toContain(text);
});
