import { node } from '@tests/builders/canvas';
import { createElement } from 'react';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { selectNodes, startSelectionRequests } from '@/canvas/model/commands/selectNodes';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { LoadingOverlay } from '@/kit/status/LoadingOverlay';
import { setGesture } from '../../flow/gestures/interactionFlags';
import { attachPane } from '../../flow/viewport/canvasViewport';
import { exitReferencePick, startReferencePick } from '../../modes/referencePick';
import { editCommands } from '../editCommands';
import { registerCommands } from '../userCommands';
import { shortcutActionIds } from './actions';
import { formatChord, type ShortcutChord } from './chords';
import { shortcutKeymapStore as keymap } from './keymap';
import { startShortcuts } from './shortcuts';

const chord = (code: string, held: Partial<ShortcutChord> = {}): ShortcutChord => ({
  code,
  ctrl: false,
  meta: false,
  shift: false,
  alt: false,
  ...held,
});

afterEach(keymap.resetAll);

test.each([
  [chord('KeyG', { meta: true, shift: true }), true, '⇧⌘G'],
  [chord('KeyG', { ctrl: true, shift: true }), false, 'Ctrl+Shift+G'],
  [chord('Equal', { ctrl: true }), false, 'Ctrl++'],
  [chord('Digit0', { meta: true, alt: true }), false, 'Win+Alt+0'],
  [chord('KeyboardLayoutSelect'), false, 'KeyboardLayoutSelect'],
])('chord %# is written as users know it', (keys, isMac, text) => {
  expect(formatChord(keys, isMac)).toBe(text);
});

test('no chord ever has two meanings, not by a reset either', () => {
  const shared = shortcutActionIds.flatMap(id =>
    keymap.chordsOf(id).filter(keys => keymap.actionOf(keys, id)),
  );
  expect(shared).toEqual([]);
  expect(keymap.bind('save', 0, chord('KeyM'))).toBe('M 已被「显示 / 隐藏小地图」占用');
  expect(keymap.bind('delete', 0, chord('Backspace'))).toBe('Backspace 已绑定在这个动作的另一个槽位');
  expect(keymap.getSnapshot()).toEqual({});

  keymap.clear('delete', 0);
  expect(keymap.chordsOf('delete')).toEqual([chord('Backspace')]);
  expect(keymap.bind('save', 1, chord('Delete'))).toBeUndefined();
  expect(keymap.reset('delete')).toBe('Delete 已被「保存项目」占用');
  expect(keymap.actionOf(chord('Delete'))).toBe('save');
});

test.each([
  ['<div></div>', {}, true],
  ['<textarea readonly></textarea>', {}, true],
  ['<div></div>', { isComposing: true }, false],
  ['<input>', {}, false],
  ['<input type="range">', {}, true],
  ['<div contenteditable></div>', {}, false],
  ['<button data-control-history-root></button>', {}, false],
])('Backspace in %s with %o deletes the selection: %s', (html, press, deletes) => {
  installCanvas({ nodes: [node('a')] });
  selectNodes(['a']);
  const stops = [registerCommands([editCommands.delete]), startShortcuts()];
  document.body.innerHTML = html;
  const key = new KeyboardEvent('keydown', { code: 'Backspace', bubbles: true, cancelable: true, ...press });
  document.body.firstElementChild?.dispatchEvent(key);
  for (const stop of stops) stop();
  expect(openDocument.nodes.length).toBe(deletes ? 0 : 1);
});

const isKept = () => {
  document.body.dispatchEvent(new KeyboardEvent('keydown', { code: 'Backspace', bubbles: true }));
  return openDocument.nodes.length === 1;
};

test.each([
  ['a field of the console that was left by Enter', 'section', (field: HTMLElement) => field.blur(), true],
  ['one that has made place for its name', 'section', (field: HTMLElement) => field.remove(), true],
  ['the name of the project', 'header', (field: HTMLElement) => field.remove(), true],
  [
    'the card of a new node, in which nothing was typed,',
    'div',
    (field: HTMLElement) => field.parentElement?.remove(),
    false,
  ],
  ['a panel that has closed', 'aside', (field: HTMLElement) => field.closest('aside')?.remove(), false],
])('Backspace after %s keeps the selected node: %s', (_, place, end, keeps) => {
  installCanvas({ nodes: [node('a')] });
  selectNodes(['a']);
  for (const stop of [registerCommands([editCommands.delete]), startShortcuts()]) onTestFinished(stop);
  document.body.innerHTML = `<section data-control-history-root><input></section><header><input></header>
    <div data-workbench-history-root data-untyped><input></div>
    <aside data-popovers="x"><button></button></aside><main tabindex="0"></main>`;
  const field = document.querySelector<HTMLElement>(`${place} > *`);
  field?.focus();
  if (field) end(field);
  expect(document.activeElement).toBe(document.body);
  expect(isKept()).toBe(keeps);
  if (!keeps) return;
  document.querySelector('main')?.focus();
  expect(isKept()).toBe(false);
});

test('a key deletes nothing from under the hand that drags it', () => {
  installCanvas({ nodes: [node('a')] });
  selectNodes(['a']);
  for (const stop of [registerCommands([editCommands.delete]), startShortcuts()]) onTestFinished(stop);
  const nodesAfterKey = [true, false].map(isDragging => {
    setGesture('nodeDrag', isDragging);
    window.dispatchEvent(new KeyboardEvent('keydown', { code: 'Delete' }));
    return openDocument.nodes.length;
  });
  expect(nodesAfterKey).toEqual([1, 0]);
});

test('a key deletes no card while references are picked for it', () => {
  installCanvas({ nodes: [node('a')] });
  selectNodes(['a']);
  for (const stop of [registerCommands([editCommands.delete]), startShortcuts()]) onTestFinished(stop);
  startReferencePick('a');
  const isKeptWhilePicking = isKept();
  exitReferencePick();
  expect([isKeptWhilePicking, isKept()]).toEqual([true, false]);
});

test('while a cover lies over the canvas, keys reach neither the nodes nor the button that was pressed last', async () => {
  installCanvas({ nodes: [node('a')] });
  selectNodes(['a']);
  for (const stop of [registerCommands([editCommands.delete]), startShortcuts()]) onTestFinished(stop);
  document.body.innerHTML = '<button></button>';
  const button = document.querySelector('button') as HTMLButtonElement;
  let presses = 0;
  button.onclick = () => presses++;
  button.focus();
  const press = () => userEvent.keyboard(' {Delete}');

  const cover = await render(createElement(LoadingOverlay, { loading: true }));
  await expect.poll(() => document.activeElement).not.toBe(button);
  await press();
  expect([presses, openDocument.nodes.length]).toEqual([0, 1]);
  await cover.rerender(createElement(LoadingOverlay, { loading: false }));
  await press();
  expect([presses, openDocument.nodes.length]).toEqual([1, 0]);
});

test('a node is copied even after the whole interface was selected, and selected words still are', () => {
  installCanvas({ nodes: [node('a')] });
  selectNodes(['a']);
  document.body.innerHTML = '<p>words</p><div></div>';
  const element = document.querySelector('div') as HTMLElement;
  const size = { width: 100, height: 100 };
  const viewport = { x: 0, y: 0, zoom: 1 };
  const pane = attachPane({ element, size: () => size, viewport: () => viewport, moveTo() {} });
  for (const stop of [registerCommands([editCommands.copy]), startShortcuts(), pane.detach])
    onTestFinished(stop);
  const isTaken = [document.body, document.querySelector('p') as Element].map(selected => {
    getSelection()?.selectAllChildren(selected);
    const key = { code: 'KeyC', ctrlKey: true, bubbles: true, cancelable: true };
    return !element.dispatchEvent(new KeyboardEvent('keydown', key));
  });
  expect(isTaken).toEqual([true, false]);
  const selectAll = { code: 'KeyA', ctrlKey: true, bubbles: true, cancelable: true };
  const interfaceWord = document.querySelector('p') as Element;
  const field = document.body.appendChild(document.createElement('input'));
  const colour = document.body.appendChild(Object.assign(document.createElement('input'), { type: 'color' }));
  const isLeft = [element, interfaceWord, colour, field].map(target =>
    target.dispatchEvent(new KeyboardEvent('keydown', selectAll)),
  );
  expect(isLeft).toEqual([false, false, false, true]);
});

test('"select all" means the nodes that can be seen, unless the key has another use', () => {
  installCanvas({ nodes: [node('a'), node('b'), node('hidden', {}, { hidden: true })] });
  onTestFinished(startSelectionRequests());
  onTestFinished(startShortcuts());
  onTestFinished(startSelectionRequests());
  const select = (target: Element) => {
    selectNodes([]);
    const key = { code: 'KeyA', ctrlKey: true, bubbles: true, cancelable: true };
    target.dispatchEvent(new KeyboardEvent('keydown', key));
    return openDocument.selectedNodeIds;
  };
  const field = document.body.appendChild(document.createElement('input'));
  expect([select(document.body), select(field)]).toEqual([['a', 'b'], []]);
});
