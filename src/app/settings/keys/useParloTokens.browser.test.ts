/*
 * Checks two rules of the token hook in a browser: choosing a token does not make it the one in
 * use, and a key is dropped when the account changes while it is being proven.
 */
import { enterDesktop } from '@tests/builders/desktopBridge';
import { expect, test } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { getParloApiKey } from '@/account/apiConfig';
import { cacheTokens } from '@/account/keys/gatewayTokens';
import { saveParloKey } from '@/account/keys/parloKey';
import { settingsKeys, writeSetting } from '@/common/settings';
import { useParloTokens } from './useParloTokens';

test('a token that was chosen and not saved is not said to pay, also when the settings open again', async () => {
  cacheTokens([
    { id: 1, key: '', name: '个人' },
    { id: 2, key: '', name: '团队' },
  ]);
  saveParloKey('sk-personal', 1);
  const first = await renderHook(useParloTokens);
  await first.act(() => first.result.current.handleSelectToken('2'));
  // Mounting the hook anew makes it read its state from the settings again, as opening the page
  // does.
  await first.unmount();
  const { result } = await renderHook(useParloTokens);
  expect(result.current).toMatchObject({
    selectedTokenId: '2',
    activeSourceLabel: '当前使用：账户令牌「个人」',
  });
});

test('a key that is still being proven when another account logs in does not pay for that', async () => {
  const answered = { success: true, buffer: new Uint8Array(), contentType: '' } as const;
  let answer = () => {};
  const proven = new Promise<void>(resolve => {
    answer = resolve;
  });
  // Each proxied request waits for `answer()`, which holds the probe open until the test has
  // switched accounts.
  const desktop = enterDesktop({ proxyFetch: () => proven.then(() => answered) });
  writeSetting(settingsKeys.accountId, '7');
  const { result, act } = await renderHook(useParloTokens);
  await act(() => result.current.handleManualInputChange('sk-of-anna'));
  // Not awaited yet: the account has to change from 7 to 8 between the start of the save and the
  // probe's answer.
  const saving = result.current.handleSaveManualKey();
  writeSetting(settingsKeys.accountId, '8');
  answer();
  await act(() => saving);
  // The probe itself succeeded, so only the change of account can have kept the key out.
  expect(getParloApiKey()).toBeUndefined();
  desktop.leave();
});
