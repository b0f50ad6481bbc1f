import { videoClip } from '@tests/builders/cut';
import { openCut } from '@tests/builders/openCut';
import { expect, test } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { useEditor } from './useEditor';
import { useElementSelection } from './useElementSelection';

const a = { trackId: 'main', elementId: 'a' };
const b = { trackId: 'main', elementId: 'b' };

test('a selector that builds a list renders again only for other items', async () => {
  const editor = openCut({ main: [videoClip('a')] });
  let renders = 0;
  const { result, act } = await renderHook(() => {
    renders++;
    return useEditor(({ selection }) => selection.getSelectedElements().map(ref => ref.elementId));
  });
  await act(() => editor.playback.seek({ time: 10 }));
  expect(renders).toBe(1);
  await act(() => editor.selection.setSelectedElements({ elements: [a] }));
  expect([result.current, renders]).toEqual([['a'], 2]);
});

test('nested records cause no endless rendering, and the history is followed', async () => {
  const editor = openCut({ main: [videoClip('a')] });
  const { result, act } = await renderHook(() => ({
    found: useEditor(({ timeline }) => timeline.getElementsWithTracks({ elements: [a] })),
    canUndo: useEditor(({ command }) => command.canUndo()),
  }));
  await act(() => void editor.timeline.addClipEffect({ ...a, effectType: 'blur' }));
  expect(result.current).toMatchObject({
    canUndo: true,
    found: [{ element: { effects: [{ type: 'blur' }] } }],
  });
});

test('clicks with the multi-select key toggle, and a merge moves to the end', async () => {
  openCut();
  const { result, act } = await renderHook(() => useElementSelection());
  const { handleElementClick, mergeElementsIntoSelection } = result.current;
  await act(() => {
    handleElementClick({ ...a, isMultiKey: false });
    handleElementClick({ ...b, isMultiKey: true });
    mergeElementsIntoSelection({ elements: [a] });
  });
  expect(result.current.selectedElements).toEqual([b, a]);
  await act(() => handleElementClick({ ...b, isMultiKey: true }));
  expect(result.current.selectedElements).toEqual([a]);
});
