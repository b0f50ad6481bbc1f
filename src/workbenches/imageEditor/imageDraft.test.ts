/*
 * Checks how the drawings on a node's pictures are kept in its `imageOverlay` text, reading with
 * `openImageDraft` and writing through the `onDraftChange` that it answers. The drawings are stubs
 * told apart by their `t`. Each test puts its own node `a` into the shared open document.
 */
import { node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { useOpenProject } from '@/projects/open/openProject';
import { updateNodeData } from '@/projects/services';
import type { ProjectListEntry } from '@/storage/projects/records';
import { openImageDraft } from './imageDraft';

test('each of several pictures keeps its own drawing', () => {
  const images = ['asset://first', 'asset://second'];
  useOpenProject.setState({ project: { id: 'p' } as ProjectListEntry });
  openDocument.change({ nodes: () => [node('a', { images, imageOverlay: '{"v":1,"t":1}' })] });
  const open = (shown: number) => {
    updateNodeData('a', { selectedImageIndex: shown });
    // Without a draft, the text 'null' parses to null, and `time` becomes undefined instead of the
    // parse throwing.
    const { draft = 'null', onDraftChange } = openImageDraft('a', images[shown] as string);
    return {
      time: JSON.parse(draft)?.t,
      draw: (t: number) => onDraftChange?.(JSON.stringify({ v: 1, t })),
      clear: () => onDraftChange?.(null),
    };
  };
  const first = open(0);
  // The stored drawing names no picture, and counts as the first one's.
  expect(first.time).toBe(1);
  first.draw(2);
  expect(open(1).time).toBeUndefined();
  open(1).draw(3);
  expect([open(0).time, open(1).time]).toEqual([2, 3]);
  // Clearing takes away the second picture's drawing only; the first keeps its 2.
  open(1).clear();
  expect([open(0).time, open(1).time]).toEqual([2, undefined]);
});

test('what is drawn on a layers node stays on it when its layers are drawn anew', () => {
  const layerStack = { source: {}, layers: [] };
  // Here the text holds a list, in which each drawing names its picture.
  const overlays = [1, 2].map(t => ({ v: 1, t, picture: `asset://drawing-${t}` }));
  const data = { layerStack, image: 'asset://drawing-3', imageOverlay: JSON.stringify(overlays) };
  openDocument.change({ nodes: () => [node('a', data)] });
  const { draft = '', onDraftChange } = openImageDraft('a', 'asset://drawing-3');
  // No entry names drawing-3, the picture shown, yet a draft is found: the last one, with `t` 2.
  expect(JSON.parse(draft).t).toBe(2);
  updateNodeData('a', { image: 'asset://drawing-4' });
  // The callback was made for drawing-3, but still writes after the node's image has become
  // drawing-4, and the result is found under the new address.
  expect(onDraftChange?.('{"v":1,"t":3}')).toBe(true);
  expect(JSON.parse(openImageDraft('a', 'asset://drawing-4').draft ?? '').t).toBe(3);
});

test('a project that loads anew under the editor keeps the drawing that came with it', () => {
  const load = (t: number) =>
    installCanvas({ nodes: [node('a', { image: 'asset://photo', imageOverlay: `{"v":1,"t":${t}}` })] });
  load(1);
  const { onDraftChange } = openImageDraft('a', 'asset://photo');
  load(2);
  // This callback dates from the first load. Unlike a changed image, a canvas installed anew makes
  // it refuse, so the 2 that came with the second load isn't replaced by 3.
  expect(onDraftChange?.('{"v":1,"t":3}')).toBe(false);
  expect(JSON.parse(openImageDraft('a', 'asset://photo').draft ?? '').t).toBe(2);
});
