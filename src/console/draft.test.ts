import { expect, onTestFinished, test, vi } from 'vitest';
import { setProjectReadonly } from '@/canvas/model/readonlyState';
import { settingsPrefixes } from '@/common/settings';
import { useOpenProject } from '@/projects/open/openProject';
import { startConsoleDraft } from './draft';
import { useConsole } from './store';

test('a window that only reads the project leaves the draft of the one that has it, and takes it over with the project', async () => {
  const stored = new Map<string, string>();
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('document', { body: { dataset: {} } });
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  const project = { id: 'p', name: '', lastModified: 1, nodeCount: 0, systemId: '' };
  useOpenProject.setState({ project });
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
