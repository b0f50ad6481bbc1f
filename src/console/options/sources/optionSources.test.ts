import { expect, onTestFinished, test, vi } from 'vitest';
import { settingsKeys } from '@/common/settings';
import { createCustomOptionsManager } from '@/storage/presets/customOptions';
import { startOptionSources, useConsoleOptionSources } from './optionSources';

test('a preset that another window has changed is sent with its present words', async () => {
  const stored = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  });
  const page = new EventTarget();
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
  vi.stubGlobal('removeEventListener', page.removeEventListener.bind(page));
  onTestFinished(() => void vi.unstubAllGlobals());

  const elsewhere = createCustomOptionsManager();
  const preset = { name: '夜', description: '', prompt: '夜色' };
  const made = await elsewhere.create({ ...preset, category: 'style' });
  onTestFinished(startOptionSources());
  const words = () => useConsoleOptionSources.getState().mergedPrompts.STYLE_PROMPTS;
  await vi.waitFor(() => expect(words()).toHaveProperty(made.id, '夜色'));

  await elsewhere.update(made, { ...preset, prompt: '雪夜' });
  page.dispatchEvent(Object.assign(new Event('storage'), { key: settingsKeys.customOptions }));
  await vi.waitFor(() => expect(words()).toHaveProperty(made.id, '雪夜'));
});
