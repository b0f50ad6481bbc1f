import { node } from '@tests/builders/canvas';
import { expect, onTestFinished, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { installCanvas } from '@/canvas/model/openHistory';
import { shortcutKeymapStore } from '@/canvas/view/commands/keys/keymap';
import { registerCommands } from '@/canvas/view/commands/userCommands';
import { createCard } from '../state/card';
import { CardPrompt } from './CardPrompt';

/** What the browser hears of an input method: the key, and the word as far as it is written. */
async function compose(text: string) {
  const session = cdp() as unknown as { send(method: string, params: object): Promise<unknown> };
  await session.send('Input.dispatchKeyEvent', {
    type: 'rawKeyDown',
    windowsVirtualKeyCode: 229,
    key: 'Process',
  });
  await session.send('Input.imeSetComposition', {
    text,
    selectionStart: text.length,
    selectionEnd: text.length,
  });
}

test.each([
  ['a letter that is bound to it', () => userEvent.keyboard('x')],
  ['a word that its input method has dropped', () => compose('n').then(() => compose(''))],
])('an empty prompt leaves Delete to its new node, but not %s', async (_, write) => {
  const run = vi.fn();
  onTestFinished(registerCommands([{ id: 'test', label: '', shortcut: 'delete', run }]));
  onTestFinished(() => shortcutKeymapStore.resetAll());
  shortcutKeymapStore.bind('delete', 1, { code: 'KeyX', ctrl: false, meta: false, shift: false, alt: false });
  installCanvas({ nodes: [node('n')] });
  await render(
    <CardPrompt
      card={createCard('n')}
      inputRef={{ current: null }}
      isUntouched
      onSubmit={() => {}}
      onOpenPicker={() => {}}
    />,
  );
  await page.getByLabelText('节点提示词').click();
  await userEvent.keyboard('{Delete}');
  expect(run).toHaveBeenCalledOnce();
  await write();
  await userEvent.keyboard('{Delete}');
  expect(run).toHaveBeenCalledOnce();
});
