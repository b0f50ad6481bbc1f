import { node } from '@tests/builders/canvas';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas, undoRouter } from '@/canvas/model/openHistory';
import { setProjectReadonly } from '@/canvas/model/readonlyState';
import { patchNode } from './nodePatches';
import { nodeWork } from './services';

beforeEach(() => installCanvas({ nodes: [node('a'), node('b')], connections: [] }));
afterEach(() => {
  setProjectReadonly(false);
  vi.restoreAllMocks();
});

test('a burst of patches is one undo step, and what only changes the view is none', () => {
  const clock = vi.spyOn(performance, 'now');
  for (const [now, prompt] of [
    [0, 'x'],
    [200, 'xy'],
    [300, 'xyz'],
  ] as const) {
    clock.mockReturnValue(now);
    patchNode('a', { data: { prompt } });
  }
  clock.mockReturnValue(900);
  patchNode('b', { sizing: { width: 500, height: 320 }, recordHistory: false });
  expect(openDocument.node('b')).toMatchObject({ width: 500, style: { width: 500, height: 320 } });
  undoRouter.handleUndo();
  expect(openDocument.node('a')?.data.prompt).toBe('xy');
  undoRouter.handleUndo();
  expect([openDocument.node('a')?.data.prompt, undoRouter.availability.canUndo]).toEqual([undefined, false]);
});

test('a read-only project takes no edit; it can be leafed through, and a result is kept for later', () => {
  const keep = vi.spyOn(nodeWork, 'landOutcome').mockResolvedValue(undefined as never);
  setProjectReadonly(true);
  const { nodes } = openDocument;
  patchNode('a', { sizing: { width: 900 } });
  const result = { status: 'success', image: 'asset://paid' };
  patchNode('a', { data: result });
  expect(openDocument.nodes).toEqual(nodes);
  expect(keep.mock.calls[0]?.[2]).toMatchObject({ patch: result });

  patchNode('a', { data: { selectedImageIndex: 2 }, recordHistory: false });
  expect(openDocument.node('a')?.data.selectedImageIndex).toBe(2);
});
