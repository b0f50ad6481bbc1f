import { Mic } from 'lucide-react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { createSpeechDocument, useSpeechDocument } from '../stores/speechDocument';
import { showSpeechPage, usePageOptions } from './navigation';
import type { SpeechPageProps } from './pages';
import { TTSEditor } from './SpeechEditor';
import { SpeechSettings } from './SpeechSettings';

const script = createSpeechDocument({ page: 'speech', initial: () => ({ text: '' }), fields: {} });
const taken: unknown[] = [];

function SpeechPage({ page: id, active }: SpeechPageProps) {
  const text = useSpeechDocument(script, doc => doc.text);
  usePageOptions(id, options => taken.push(options));
  return (
    <>
      <input
        aria-label="文案"
        value={text}
        onChange={({ target }) => script.change({ text: target.value })}
      />
      <SpeechSettings active={active}>
        <p>语种</p>
      </SpeechSettings>
    </>
  );
}

vi.mock('./pages', () => ({
  speechPages: [
    { id: 'library', label: '音色库', icon: Mic, load: async () => () => <p>全部音色</p> },
    { id: 'speech', label: '语音合成', icon: Mic, load: async () => SpeechPage },
  ],
  speechPanels: [],
}));

test('a page gets what it is opened for, once, and keeps its script when the editor closes', async () => {
  await page.viewport(1400, 900);
  const onClose = vi.fn();
  const { unmount } = await render(<TTSEditor request={null} onClose={onClose} />);
  await expect.element(page.getByText('全部音色')).toBeVisible();
  showSpeechPage('speech', { voiceId: 'anna' });
  await page.getByRole('textbox', { name: '文案' }).fill('你好');
  // The test's window began small, where the column is closed at first.
  await page.getByRole('button', { name: '设置' }).click();
  await expect.element(page.getByText('语种')).toBeVisible();
  await page.getByRole('button', { name: '音色库' }).click();
  await expect.element(page.getByText('语种')).not.toBeInTheDocument();
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();

  await unmount();
  await render(<TTSEditor request={null} onClose={onClose} />);
  await page.getByRole('button', { name: '语音合成' }).click();
  await expect.element(page.getByRole('textbox', { name: '文案' })).toHaveValue('你好');
  expect(taken).toEqual([{ voiceId: 'anna' }]);
});
