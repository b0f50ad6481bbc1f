/*
 * Checks in a real browser how keepKeysInFrame moves the focus between a page, a dialog and a
 * frame. Asking is a small page with all three, and its dialog can be closed by Escape or by its
 * button.
 */
import { useState } from 'react';
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Modal } from '@/kit/overlays/Modal';
import { keepKeysInFrame } from './keepKeysInFrame';

function Asking() {
  const [isOpen, setOpen] = useState(false);
  const close = () => setOpen(false);
  return (
    <>
      <button type="button" onClick={() => setOpen(true)}>
        ask
      </button>
      <iframe title="editor" />
      <Modal open={isOpen} onClose={close} title="question">
        <button type="button" onClick={close}>
          no
        </button>
      </Modal>
    </>
  );
}

test('the editor hears no key under a dialog, and each one after it', async () => {
  await render(<Asking />);
  const frame = page.getByTitle('editor').element() as HTMLIFrameElement;
  // Takes the listeners away when the test ends, also when it fails.
  onTestFinished(keepKeysInFrame(frame));
  const ask = page.getByText('ask');
  const answer = page.getByText('no');

  await ask.click();
  await expect.element(answer).toHaveFocus();
  // Leaves the focus with the body. Without the open dialog, the next key released would bring it
  // to the frame.
  (document.activeElement as HTMLElement).blur();
  await userEvent.keyboard('{Delete}');
  expect(document.activeElement).toBe(document.body);
  await userEvent.keyboard('{Escape}');
  await expect.element(answer).not.toBeInTheDocument();
  // Polled, because the focus moves to the frame a moment after the dialog has handed it back.
  await expect.poll(() => document.activeElement).toBe(frame);

  // The second round closes the dialog by a press in place of Escape, and shows that the first
  // round has not used up the handling.
  await ask.click();
  await answer.click();
  await expect.poll(() => document.activeElement).toBe(frame);
});
