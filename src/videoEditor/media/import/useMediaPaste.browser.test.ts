import { textClip, track } from '@tests/builders/cut';
import { field, show } from '@tests/builders/editorPanels';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { renderHook } from 'vitest-browser-react';
import { takeFocus } from '@/kit/keys';
import { useMediaPaste } from './useMediaPaste';

async function paste(...names: string[]) {
  const canvas = new OffscreenCanvas(16, 9);
  canvas.getContext('2d');
  const picture = await canvas.convertToBlob();
  const clipboardData = new DataTransfer();
  for (const name of names) clipboardData.items.add(new File([picture], name));
  dispatchEvent(new ClipboardEvent('paste', { clipboardData }));
}

test('pasted pictures keep their order, also when they are pasted one after the other', async () => {
  const editor = openCut();
  const shots = () => tracksOf(editor).main.elements.map(({ name }) => name);
  await renderHook(() => useMediaPaste());
  await paste('1.png', '2.png');
  await expect.poll(shots).toHaveLength(2);
  await paste('3.png');
  await expect.poll(shots).toHaveLength(3);
  expect(shots()).toEqual(['1.png', '2.png', '3.png']);
});

test('a pasted picture that comes while a title is typed leaves the title in hand', async () => {
  const { editor, element } = await show({ overlay: [track('titles', [textClip('title')])] }, ['title']);
  await renderHook(() => useMediaPaste());
  await paste('1.png');
  takeFocus(field('内容').element() as HTMLTextAreaElement);
  await expect.poll(() => tracksOf(editor).main.elements).toHaveLength(1);
  await userEvent.keyboard('海边{Tab}');
  expect(element('title').params.content).toBe('海边');
});
