import { expect, onTestFinished, test, vi } from 'vitest';
import { setProjectReadonly } from '@/canvas/model/readonlyState';
import { settingsPrefixes } from '@/common/settings';
import { defaultGenerationConfig } from '@/generation/catalogue/settings/buildGenerationConfig';
import { useOpenProject } from '@/projects/open/openProject';
import { startConsoleDraft } from './draft';
import type { ConsoleState } from './records';
import { freshConsole, useConsole } from './store';

const project = { id: 'p', name: '', lastModified: 1, nodeCount: 0, systemId: '' };

function setUp(setItem: (key: string, value: string) => unknown, stored = new Map<string, string>()) {
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('document', { body: { dataset: {} } });
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem,
    removeItem: (key: string) => stored.delete(key),
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  useOpenProject.setState({ project });
}

test('what full settings have no room for is there when its project opens again, until another window has stored more', () => {
  const stored = new Map<string, string>();
  setUp(() => {
    throw new DOMException('', 'QuotaExceededError');
  }, stored);
  useOpenProject.setState({ project: { ...project, id: 'full' } });
  const close = startConsoleDraft();
  useConsole.setState({ prompt: '存不下的提示词' });
  close();
  useConsole.setState({ prompt: '' });
  startConsoleDraft()();
  expect(useConsole.getState().prompt).toBe('存不下的提示词');
  const later = { prompt: '另一个窗口后来写的', mentionedAssets: [], voice: {} };
  stored.set(`${settingsPrefixes.consoleDraft}full`, JSON.stringify(later));
  startConsoleDraft()();
  expect(useConsole.getState().prompt).toBe(later.prompt);
});

test('a window that only reads the project leaves the draft of the one that has it, and takes it over with the project', async () => {
  const stored = new Map<string, string>();
  setUp((key, value) => stored.set(key, value), stored);
  const draft = () => JSON.parse(stored.get(`${settingsPrefixes.consoleDraft}p`) ?? '{}').prompt;
  /** What is typed there is stored when the window closes. */
  function type(prompt: string) {
    const close = startConsoleDraft();
    useConsole.setState({ prompt });
    close();
  }

  type('写了很久的提示词');
  setProjectReadonly(true, 'tab');
  type('');
  expect(draft()).toBe('写了很久的提示词');

  useConsole.setState({ prompt: '' });
  stored.set(`${settingsPrefixes.consoleDraft}p`, '');
  onTestFinished(startConsoleDraft());
  stored.set(
    `${settingsPrefixes.consoleDraft}p`,
    JSON.stringify({ prompt: '后来写的', mentionedAssets: [], voice: {} }),
  );
  setProjectReadonly(false);
  await expect.poll(() => useConsole.getState().prompt).toBe('后来写的');
});

test('a quick function that was put away is not back with the draft', () => {
  const stored = new Map<string, string>();
  setUp((key, value) => stored.set(key, value), stored);
  useConsole.setState({ prompt: '一只猫', activeQuickFunctionId: 'grid' });
  const close = startConsoleDraft();
  useConsole.setState({ prompt: '一只黑猫' });
  close();
  const closeAgain = startConsoleDraft();
  useConsole.setState({ activeQuickFunctionId: null });
  closeAgain();
  useConsole.setState({ prompt: '' });
  startConsoleDraft()();
  expect(useConsole.getState()).toMatchObject({ prompt: '一只黑猫', activeQuickFunctionId: null });
});

test.each<[string, Partial<ConsoleState>]>([
  ['a quick function without words', { activeQuickFunctionId: 'grid' }],
  [
    'how a text is spoken',
    { prompt: '他走了', config: { ...defaultGenerationConfig, ttsEmotion: 'sad', ttsSpeed: 0.8 } },
  ],
])('%s is there when its project opens again', (_, composed) => {
  const stored = new Map<string, string>();
  setUp((key, value) => stored.set(key, value), stored);
  useConsole.setState(freshConsole());
  const close = startConsoleDraft();
  useConsole.setState(composed);
  close();
  useConsole.setState(freshConsole());
  startConsoleDraft()();
  expect(useConsole.getState()).toMatchObject(composed);
});
