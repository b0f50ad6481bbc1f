import { expect, test, vi } from 'vitest';
import { autoProvisionParloKey, type ProvisionOptions } from './autoProvision';

const tokens = [
  { id: 1, key: '', name: '剪辑用' },
  { id: 2, key: '', name: '小李的初始令牌' },
];
const broken = () => Promise.reject(new Error('offline'));

test.each<[string, Partial<ProvisionOptions>, string]>([
  ['the initial token', {}, 'sk-2'],
  ['the token that was chosen last', { preferredTokenId: '1' }, 'sk-1'],
  ['a chosen token that is gone', { preferredTokenId: '9' }, 'sk-2'],
  ['no system token', { systemToken: '' }, 'no-credentials'],
  ['no list', { fetchTokenList: broken }, 'fetch-failed'],
  ['no initial token', { fetchTokenList: async () => tokens.slice(0, 1) }, 'no-initial-token'],
  ['a key that is not revealed', { resolveFullKey: broken }, 'resolve-failed'],
  ['a refused key', { probeKey: async () => ({ ok: false, status: 403 }) }, 'invalid-key'],
  ['a gateway that is down', { probeKey: async () => ({ ok: false, status: 500 }) }, 'probe-failed'],
])('provisioning with %s', async (_, given, outcome) => {
  const persist = vi.fn();
  const result = await autoProvisionParloKey({
    accountId: '7',
    systemToken: 'token',
    fetchTokenList: async () => tokens,
    resolveFullKey: async id => `sk-${id}`,
    probeKey: async () => ({ ok: true, status: 200 }),
    persist,
    ...given,
  });
  expect(result.ok ? persist.mock.lastCall?.[0] : result.reason).toBe(outcome);
  expect(persist).toHaveBeenCalledTimes(result.ok ? 1 : 0);
});
