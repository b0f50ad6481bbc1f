import { imageClip, mediaAsset, seconds, textClip, track } from '@tests/builders/cut';
import { field, show } from '@tests/builders/editorPanels';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { renderHook } from 'vitest-browser-react';
import { takeFocus } from '@/kit/keys';
import { bindEditorActions } from '../../actions/actionHandlers';
import { useMediaPaste } from './useMediaPaste';

/** A text comes with its formatted form, as office programs copy it. */
async function paste(names: string[] = [], text = '') {
  const canvas = new OffscreenCanvas(16, 9);
  canvas.getContext('2d');
  const picture = await canvas.convertToBlob();
  const clipboardData = new DataTransfer();
  for (const name of names) clipboardData.items.add(new File([picture], name));
  if (text) for (const type of ['text/plain', 'text/html']) clipboardData.setData(type, text);
  dispatchEvent(new ClipboardEvent('paste', { clipboardData }));
}

test('pasted pictures keep their order, also one after the other, and can be told apart', async () => {
  const editor = openCut();
  const shots = () => tracksOf(editor).main.elements.map(({ name }) => name);
  await renderHook(() => useMediaPaste());
  await paste(['1.png', '2.png']);
  await expect.poll(shots).toHaveLength(2);
  // The picture of some cells is none.
  await paste(['cells.png'], '79.9');
  await paste(['3.png', '1.png']);
  await expect.poll(shots).toHaveLength(4);
  expect(shots()).toEqual(['1.png', '2.png', '3.png', '(2) 1.png']);
});

test('a paste brings the file of the system, and without one the clip, unless nodes were copied later or a panel has the focus', async () => {
  const editor = openCut({ main: [imageClip('a')], assets: [mediaAsset('picture', { type: 'image' })] });
  onTestFinished(bindEditorActions(editor));
  await renderHook(() => useMediaPaste());
  editor.selection.setSelectedElements({ elements: [{ trackId: 'main', elementId: 'a' }] });
  editor.clipboard.copy();
  editor.playback.seek({ time: seconds(5) });
  const shots = () => tracksOf(editor).main.elements.map(({ name }) => name);
  await paste();
  expect(shots()).toEqual(['a', 'a']);
  await paste(['1.png']);
  await expect.poll(shots).toContain('1.png');
  expect(shots()).toHaveLength(3);

  const clips = () => {
    const { overlay, main } = tracksOf(editor);
    return [...overlay, main].flatMap(({ elements }) => elements).length;
  };
  // The timeline takes no words.
  await paste([], '雨夜');
  expect(clips()).toBe(4);
  const panel = document.body.appendChild(document.createElement('div'));
  panel.role = 'dialog';
  panel.tabIndex = -1;
  panel.focus();
  await paste();
  panel.remove();
  expect(clips()).toBe(4);
  new BroadcastChannel('tavrel-copies').postMessage(null);
  await expect.poll(() => editor.clipboard.hasEntry()).toBe(false);
});

test('a pasted picture that comes while a title is typed leaves the title in hand', async () => {
  const { editor, element } = await show({ overlay: [track('titles', [textClip('title')])] }, ['title']);
  await renderHook(() => useMediaPaste());
  await paste(['1.png']);
  takeFocus(field('内容').element() as HTMLTextAreaElement);
  await expect.poll(() => tracksOf(editor).main.elements).toHaveLength(1);
  await userEvent.keyboard('海边{Tab}');
  expect(element('title').params.content).toBe('海边');
});
