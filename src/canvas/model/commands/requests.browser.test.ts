import { connect, node } from '@tests/builders/canvas';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sendWindowEvent } from '@/common/windowEvents';
import { createNodeUpdater } from '../nodeUpdates';
import { openDocument } from '../openDocument';
import { installCanvas, undoRouter } from '../openHistory';
import { peekCanvasReadonly, setProjectReadonly } from '../readonlyState';
import { onNodeDrop } from './addNodes';
import { clearAllNodeErrors } from './changeNodes';
import { clearCanvas } from './deleteNodes';
import { disconnectEdge } from './edges';
import { createImageNodeFromFrame } from './frameCapture';
import { startNodePatchEvents } from './nodePatches';
import { selectConnection, selectedConnectionId, startSelectionRequests } from './selectNodes';

const recordMissedWrite = vi.fn();
startNodePatchEvents(
  createNodeUpdater({ document: openDocument, isReadonly: peekCanvasReadonly, recordMissedWrite }),
);
startSelectionRequests();

beforeEach(() => installCanvas({ nodes: [node('a'), node('b')], connections: [connect('a', 'b')] }));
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
    sendWindowEvent('orvex_update_node_data', { nodeId: 'a', data: { prompt } });
  }
  clock.mockReturnValue(900);
  sendWindowEvent('orvex_node_update', {
    id: 'b',
    sizing: { width: 500, height: 320 },
    recordHistory: false,
  });
  expect(openDocument.node('b')).toMatchObject({ width: 500, style: { width: 500, height: 320 } });
  undoRouter.handleUndo();
  expect(openDocument.node('a')?.data.prompt).toBe('xy');
  undoRouter.handleUndo();
  expect([openDocument.node('a')?.data.prompt, undoRouter.availability.canUndo]).toEqual([undefined, false]);
});

test('a read-only canvas takes no command and no edit; it can be leafed through, and a result is kept for later', () => {
  setProjectReadonly(true);
  const { nodes, connections } = openDocument;
  expect(onNodeDrop('UNIVERSAL', { x: 0, y: 0 })).toBeUndefined();
  expect(clearCanvas()).toBe(false);
  disconnectEdge('a', 'b');
  sendWindowEvent('orvex_node_resize', { id: 'a', width: 900 });
  sendWindowEvent('orvex_node_update', { id: 'a', data: { status: 'success', image: 'asset://paid' } });
  expect([openDocument.nodes, openDocument.connections]).toEqual([nodes, connections]);
  expect(recordMissedWrite).toHaveBeenCalledWith('a', { status: 'success', image: 'asset://paid' });

  sendWindowEvent('orvex_update_node_data', {
    nodeId: 'a',
    data: { selectedImageIndex: 2 },
    recordHistory: false,
  });
  expect(openDocument.node('a')?.data.selectedImageIndex).toBe(2);
});

test('requests select in their own order only when they say so, and never what is gone', () => {
  selectConnection('c-a-b');
  sendWindowEvent('orvex_select_nodes', {
    nodeIds: [],
    nodeSelections: [{ nodeId: 'a', selectedImageIndex: 1 }],
  });
  expect([openDocument.node('a')?.data.selectedImageIndex, selectedConnectionId()]).toEqual([1, null]);
  sendWindowEvent('orvex_select_nodes', { nodeIds: ['b', 'gone', 'a'] });
  expect(openDocument.selectedNodeIds).toEqual(['a', 'b']);
  sendWindowEvent('orvex_select_nodes', { nodeIds: ['b', 'a'], exactOrder: true });
  sendWindowEvent('orvex_select_nodes', { nodeIds: ['gone'] });
  expect(openDocument.selectedNodeIds).toEqual(['b', 'a']);
});

test('a captured frame is named after its time, and goes with its connection by one undo', () => {
  const id = createImageNodeFromFrame('a', 'data:,', 69.99) ?? '';
  expect(openDocument.node(id)?.data).toMatchObject({
    prompt: '视频截图 1:09',
    originality: { channel: 'local-edit' },
  });
  undoRouter.handleUndo();
  expect([openDocument.nodeIds, openDocument.connections.length]).toEqual([['a', 'b'], 1]);
});

test('clearing the errors leaves a node alone whose paid result can still be fetched', () => {
  const failed = { status: 'error', errorMessage: '超时' } as const;
  const paid = node('paid', { ...failed, timeoutReconnectable: true });
  installCanvas({ nodes: [node('failed', failed), paid] });
  clearAllNodeErrors();
  expect(openDocument.node('failed')?.data).toMatchObject({ status: 'idle' });
  expect(openDocument.node('paid')).toBe(paid);
});
