/*
 * Sends real key events to the page and reads from their outcome whether the editor or something
 * else took them. Editors are put straight into the store, while selection goes through the canvas
 * model, whose subscriptions close or keep them. The order of presses and selections matters, as
 * each expectation builds on the state before it.
 */
import { node } from '@tests/builders/canvas';
import { createElement } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { selectNodes } from '@/canvas/model/commands/selectNodes';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas, undoRouter } from '@/canvas/model/openHistory';
import { startShortcuts } from '@/canvas/view/commands/keys/shortcuts';
import { Popover } from '@/kit/overlays/Popover';
import { startMark } from './drawing/annotations';
import { startEditorKeys } from './editorKeys';
import { createImageEditState, imageEditStore } from './editState';

/**
 * Answers false when some listener prevented the default, which here means that the key was taken.
 * The letters a and z go out with Ctrl, other keys bare.
 */
const press = (key: string) =>
  document.body.dispatchEvent(
    new KeyboardEvent('keydown', {
      key,
      code: /^[az]$/.test(key) ? `Key${key.toUpperCase()}` : key,
      ctrlKey: /^[az]$/.test(key),
      bubbles: true,
      cancelable: true,
    }),
  );

test('an editor has the keys while its node is selected, and then goes unless something was done in it', () => {
  installCanvas({ nodes: [node('a'), node('b')] });
  onTestFinished(startEditorKeys());
  // The mark comes with a past of one empty list, so a single undo leads to a bare drawing.
  const open = (mode: 'resize' | 'annotate') => {
    selectNodes(['a']);
    const annotations = [startMark('line', { x: 1, y: 1 }, { color: 'red', width: 1 })];
    const drawing = mode === 'annotate' ? { annotations, past: [[]] } : {};
    imageEditStore.setState({ a: createImageEditState(mode, drawing) });
  };
  const isOpen = () => imageEditStore.getState().a !== undefined;

  open('resize');
  // The elements run from left to right, so the last two are read after both presses. Delete is
  // taken but removes nothing: both nodes remain.
  expect([press('z'), press('Delete'), isOpen(), openDocument.nodeIds.length]).toEqual([
    false,
    false,
    true,
    2,
  ]);
  // Without marks nothing is asked, so the editor closes before the press returns.
  expect([press('Escape'), isOpen()]).toEqual([false, false]);

  open('resize');
  selectNodes([]);
  expect([isOpen(), press('z')]).toEqual([false, true]);

  // A target size unlike the source, or a quality other than the usual 85, counts as something
  // done.
  const resized = { sourceSize: { width: 4, height: 4 }, targetSize: { width: 2, height: 2 } };
  for (const [mode, done] of [
    ['resize', resized],
    ['compress', { quality: 60 }],
  ] as const) {
    open('resize');
    imageEditStore.setState({ a: createImageEditState(mode, done) });
    selectNodes([]);
    expect(isOpen()).toBe(true);
  }

  open('annotate');
  selectNodes(['b']);
  // The mark keeps the editor open, but b has none, so the key passes by.
  expect([isOpen(), press('z')]).toEqual([true, true]);
  selectNodes(['a']);
  expect([press('z'), imageEditStore.getState().a?.annotations]).toEqual([false, []]);
  // The buttons, too.
  undoRouter.handleRedo();
  expect(imageEditStore.getState().a?.annotations).toHaveLength(1);
  expect(undoRouter.availability).toEqual({ canUndo: true, canRedo: false });
  selectNodes(['b']);
  // With b selected the undo buttons go back to the canvas, where there is nothing to undo.
  expect(undoRouter.availability.canUndo).toBe(false);

  open('annotate');
  // The project is closed: it may be the one that opens next.
  installCanvas();
  expect(isOpen()).toBe(true);
});

test('while the colours show, Escape is theirs, and no other key reaches the node under the drawing', async () => {
  installCanvas({ nodes: [node('a')] });
  onTestFinished(startEditorKeys());
  selectNodes(['a']);
  imageEditStore.setState({ a: createImageEditState('annotate', {}) });
  const colours = { open: true, anchorEl: document.body, onClose: vi.fn(), children: null };
  await render(createElement(Popover, colours));
  // The editor takes Delete and undo but lets Escape pass to the popover, which closes once while
  // the editor stays.
  expect([press('Delete'), press('z'), press('Escape')]).toEqual([false, false, false]);
  expect([colours.onClose.mock.calls.length, imageEditStore.getState().a !== undefined]).toEqual([1, true]);
});

// The canvas shortcuts run as well, so a key that slipped past the editor would select b too or
// delete.
test('who selects all and deletes in a drawing keeps the nodes', () => {
  installCanvas({ nodes: [node('a'), node('b')] });
  onTestFinished(startShortcuts());
  onTestFinished(startEditorKeys());
  selectNodes(['a']);
  imageEditStore.setState({ a: createImageEditState('annotate', {}) });
  press('a');
  expect([openDocument.selectedNodeIds, press('Delete')]).toEqual([['a'], false]);
});
