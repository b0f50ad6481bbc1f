import { connect, node } from '@tests/builders/canvas';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { sendWindowEvent } from '@/common/windowEvents';
import { openDocument } from '../openDocument';
import { installCanvas, undoRouter } from '../openHistory';
import { setProjectReadonly } from '../readonlyState';
import { onNodeDrop } from './addNodes';
import { clearAllNodeErrors } from './changeNodes';
import { clearCanvas } from './deleteNodes';
import { disconnectEdge } from './edges';
import { createImageNodeFromFrame } from './frameCapture';
import { selectConnection, selectedConnectionId, startSelectionRequests } from './selectNodes';

startSelectionRequests();

beforeEach(() => installCanvas({ nodes: [node('a'), node('b')], connections: [connect('a', 'b')] }));
afterEach(() => setProjectReadonly(false));

test('a read-only canvas takes no command', () => {
  setProjectReadonly(true);
  const { nodes, connections } = openDocument;
  expect(onNodeDrop('UNIVERSAL', { x: 0, y: 0 })).toBeUndefined();
  expect(clearCanvas()).toBe(false);
  disconnectEdge('a', 'b');
  expect([openDocument.nodes, openDocument.connections]).toEqual([nodes, connections]);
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
