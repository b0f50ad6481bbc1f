/*
 * Presses keys in a real browser and checks what they did to an open cut: where the playhead
 * stands, how many pieces the main track has, and whether there is anything to undo. `showEditor`
 * opens a cut with the single clip 'a', renders the session guards with the controls under test,
 * and focuses the first of those. The keybindings and the export dialog's stage live in stores
 * that outlast a test, so the tests put them back when they finish.
 */
import { seconds, videoClip } from '@tests/builders/cut';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { type ReactNode, useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { usePopoverStack } from '@/kit/overlays/overlayStack';
import { useExportDialogStore } from '../export/exportDialogStore';
import { EditorSessionGuards } from '../page/EditorSessionGuards';
import { useKeybindingsStore } from './keybindingsStore';

/**
 * A frame at 30 per second, for the jump by five frames below.
 */
const FRAME = seconds(1 / 30);

function showEditor(children?: ReactNode) {
  const editor = openCut({ main: [videoClip('a')] });
  const host = document.body.appendChild(document.createElement('div'));
  const root = createRoot(host);
  // Commits the rendering before the next statement, so that the control exists when the focus is
  // set below.
  flushSync(() =>
    root.render(
      <>
        <EditorSessionGuards />
        {children}
      </>,
    ),
  );
  onTestFinished(() => {
    root.unmount();
    host.remove();
    useKeybindingsStore.getState().resetToDefaults();
  });
  // Sets the focus by script and not by Tab, which matters for Enter: the dispatcher leaves it to
  // a button only after a Tab.
  host.querySelector<HTMLElement>('input, button')?.focus();
  return editor;
}

test('keys edit the cut, by the physical key and as the user has bound them', async () => {
  const editor = showEditor();
  await userEvent.keyboard('l{Shift>}{ArrowRight}{/Shift}');
  expect(editor.playback.getCurrentTime()).toBe(seconds(1) + 5 * FRAME);
  // The S key on a Russian layout: `key` is a Cyrillic letter, but `code` names the physical key,
  // so it still splits the clip.
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'ы', code: 'KeyS', bubbles: true }));
  expect(tracksOf(editor).main.elements).toHaveLength(2);
  // The new key joins 'ctrl+z' and doesn't replace it. The undo takes back the split, which leaves
  // one piece.
  useKeybindingsStore.getState().updateKeybinding({ key: 'alt+u', action: 'undo' });
  await userEvent.keyboard('{Alt>}u{/Alt}');
  expect(tracksOf(editor).main.elements).toHaveLength(1);
});

test('a field keeps its keys, also the Enter that leaves it; Escape leaves it', async () => {
  const editor = showEditor(
    <input onKeyDown={event => event.key === 'Enter' && event.currentTarget.blur()} />,
  );
  const field = document.activeElement as HTMLInputElement;
  editor.playback.seek({ time: seconds(2) });
  await userEvent.keyboard('sl{Enter}');
  // As shortcuts, 's' would have left something to undo, 'l' would have moved the playhead to 3
  // seconds, and Enter to 0. The field has lost the focus before Enter reaches the window's last
  // listener, so the dispatcher must decide while the event is still on its way down.
  expect([field.value, editor.playback.getCurrentTime(), editor.command.canUndo()]).toEqual([
    'sl',
    seconds(2),
    false,
  ]);
  field.focus();
  await userEvent.keyboard('{Escape}');
  // Polled because the dispatcher blurs the field in a timeout, after the key has gone round.
  await expect.poll(() => document.activeElement).toBe(document.body);
});

test('Enter presses a button that Tab has led to, but not one that was clicked', async () => {
  let presses = 0;
  const editor = showEditor(
    <>
      <input />
      <button type="button" onClick={() => presses++}>
        按
      </button>
    </>,
  );
  editor.playback.seek({ time: seconds(2) });
  // Tab goes from the input to the button, and Enter then presses it without moving the playhead
  // to the start.
  await userEvent.keyboard('{Tab}{Enter}');
  expect([presses, editor.playback.getCurrentTime()]).toEqual([1, seconds(2)]);
  // The click is the second press. Its pointerdown ends the tabbing, so the following Enter goes
  // to the start and doesn't press the button a third time.
  await userEvent.click(document.activeElement as Element);
  await userEvent.keyboard('{Enter}');
  expect([presses, editor.playback.getCurrentTime()]).toEqual([2, 0]);
});

test('a slider that has the focus keeps the keys that move it, and no others', async () => {
  const editor = showEditor(<input type="range" defaultValue={5} />);
  // 'l' isn't a key of the slider and seeks by a second. The arrow moves the slider from 5 to 6,
  // and the playhead doesn't step a frame.
  await userEvent.keyboard('l{ArrowRight}');
  expect([(document.activeElement as HTMLInputElement).value, editor.playback.getCurrentTime()]).toEqual([
    '6',
    seconds(1),
  ]);
});

test('a key that a control or a later listener of the window takes has no second effect', async () => {
  const editor = showEditor(
    <button type="button" onKeyDown={event => event.key === 'ArrowRight' && event.preventDefault()} />,
  );
  await userEvent.keyboard('l');
  // Added before Enter is pressed, yet it still runs ahead of the dispatcher's listener, which is
  // added anew for each key that has an action. With `once` it takes just the Enter; the arrow is
  // prevented by the button itself.
  window.addEventListener('keydown', event => event.preventDefault(), { once: true });
  await userEvent.keyboard('{Enter}{ArrowRight}');
  expect(editor.playback.getCurrentTime()).toBe(seconds(1));
});

function Popover() {
  const [isOpen, setOpen] = useState(true);
  // Closes the popover at once, while its Escape is still being handled. A dispatcher that asked
  // about overlays only at the end would find none open and use the same key again.
  usePopoverStack(isOpen, () => flushSync(() => setOpen(false)));
  return null;
}

test('an open popover takes all keys, its own Escape included', async () => {
  const editor = showEditor(<Popover />);
  editor.selection.setSelectedElements({ elements: [{ trackId: 'main', elementId: 'a' }] });
  await userEvent.keyboard('{Delete}{Escape}');
  expect(editor.command.canUndo()).toBe(false);
  // Works now that the popover is gone, and shows that its Escape left the selection in place.
  await userEvent.keyboard('{Delete}');
  expect(tracksOf(editor).main.elements).toEqual([]);
});

test('under the export panel the film still runs, and nothing is cut, also when its button has been disabled; until a click elsewhere', async () => {
  const editor = showEditor(
    <div role="dialog">
      <p>分辨率</p>
      <button type="button">导出</button>
    </div>,
  );
  const button = document.activeElement as HTMLButtonElement;
  // Inside the dialog 'l' still seeks, while 's' and select-all are held back. The browser's own
  // select-all is prevented too, so no text of the page gets selected.
  await userEvent.keyboard('ls{Control>}a{/Control}');
  expect(getSelection()?.toString()).toBe('');
  // Disabling the button drops the focus to the body, and removing it takes away the element
  // itself. In both cases the keys still belong to the panel: three times 'l' makes 3 seconds, and
  // no 's' has cut.
  button.disabled = true;
  await expect.poll(() => document.activeElement).toBe(document.body);
  await userEvent.keyboard('ls');
  button.remove();
  await userEvent.keyboard('ls');
  expect([editor.playback.getCurrentTime(), editor.command.canUndo()]).toEqual([seconds(3), false]);
  document.querySelector('[role=dialog]')?.parentElement?.dispatchEvent(new Event('pointerdown'));
  onTestFinished(() => useExportDialogStore.setState({ stage: 'idle' }));
  // The system is about to ask for the film's place.
  for (const [stage, pieces] of [
    ['picking', 1],
    ['idle', 2],
  ] as const) {
    // While the stage is 'picking', 's' does nothing and the clip stays whole. Back at 'idle', the
    // same key splits it at 3 seconds.
    useExportDialogStore.setState({ stage });
    await userEvent.keyboard('s');
    expect(tracksOf(editor).main.elements).toHaveLength(pieces);
  }
});

test('the paste key is left to the system, whose clipboard may have got a file since a clip was copied', () => {
  const editor = showEditor();
  editor.selection.setSelectedElements({ elements: [{ trackId: 'main', elementId: 'a' }] });
  editor.clipboard.copy();
  // Both modifiers are set, so the press reads as 'ctrl+v' on Apple's platforms and elsewhere.
  const press = { code: 'KeyV', ctrlKey: true, metaKey: true, bubbles: true, cancelable: true };
  // `dispatchEvent` returns false once a listener has prevented the default. True means that the
  // browser may go on to its paste event.
  expect(document.body.dispatchEvent(new KeyboardEvent('keydown', press))).toBe(true);
});
