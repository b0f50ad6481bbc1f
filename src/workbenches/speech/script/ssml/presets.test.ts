import { expect, onTestFinished, test, vi } from 'vitest';
import { settingsKeys } from '@/common/settings';

const prefixSuffix = async () =>
  (await import('@/console/options/prefixSuffix/presets')).usePrefixSuffixPresets;
const voice = async () => (await import('./presets')).useVoicePresets;

test.each([
  ['a prefix', settingsKeys.prefixSuffixPresets, prefixSuffix, { prefix: '', suffix: '' }],
  ['a way of speaking', settingsKeys.voicePresets, voice, { params: { rate: 1, pitch: 1, volume: 60 } }],
])('%s that another window saves is offered here', async (_, key, load, preset) => {
  const page = new EventTarget();
  const stored = new Map<string, string>();
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
  vi.stubGlobal('localStorage', { getItem: (key: string) => stored.get(key) ?? null });
  onTestFinished(() => void vi.unstubAllGlobals());
  const list = await load();
  expect(list.getState().presets).toEqual([]);

  stored.set(key, JSON.stringify([{ id: '1', name: '新', ...preset }]));
  page.dispatchEvent(Object.assign(new Event('storage'), { key }));
  expect(list.getState().presets).toMatchObject([{ name: '新' }]);
});
