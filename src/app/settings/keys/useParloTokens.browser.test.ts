import { expect, test } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { cacheTokens } from '@/account/keys/gatewayTokens';
import { saveParloKey } from '@/account/keys/parloKey';
import { useParloTokens } from './useParloTokens';

test('a token that was chosen and not saved is not said to pay, also when the settings open again', async () => {
  cacheTokens([
    { id: 1, key: '', name: '个人' },
    { id: 2, key: '', name: '团队' },
  ]);
  saveParloKey('sk-personal', 1);
  const first = await renderHook(useParloTokens);
  await first.act(() => first.result.current.handleSelectToken('2'));
  await first.unmount();
  const { result } = await renderHook(useParloTokens);
  expect(result.current).toMatchObject({
    selectedTokenId: '2',
    activeSourceLabel: '当前使用：账户令牌「个人」',
  });
});
