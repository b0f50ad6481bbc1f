import { node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import { createDocumentStore } from './documentStore';
import { startLauncherReset } from './launcherReset';
import type { CanvasNodeData } from './records';

test('launchers that were cut off become config nodes, but not while the project is only read', () => {
  const launcher = (id: string, data: CanvasNodeData) => node(id, { launcherRestorable: true, ...data });
  const document = createDocumentStore({
    nodes: [
      launcher('cut', { status: 'idle', images: ['', ''], errorMessage: '旧' }),
      launcher('failed', { status: 'error', errorMessage: '失败' }),
      launcher('done', { images: ['', 'asset://b'] }),
      launcher('running', { status: 'loading' }),
    ],
  });
  const updateNodeData = (id: string, patch: object) =>
    document.setNodes(nodes =>
      nodes.map(each => (each.id === id ? node(id, { ...each.data, ...patch }) : each)),
    );
  const data = () => document.nodes.map(({ data: { mode, ...rest } }) => rest);
  const opened = document.nodes;
  let [isReadonly, tell] = [true, () => {}];
  startLauncherReset({
    document,
    updateNodeData,
    isReadonly: () => isReadonly,
    subscribeToReadonly(listener) {
      tell = listener;
      return () => {};
    },
  });
  expect(document.nodes).toBe(opened);

  isReadonly = false;
  tell();
  expect(data()).toEqual([
    { configNode: true, images: ['', ''] },
    { status: 'error', errorMessage: '失败' },
    { status: 'idle', images: ['', 'asset://b'] },
    { status: 'loading', launcherRestorable: true },
  ]);
  updateNodeData('running', { status: 'success' });
  expect(data()[3]).toEqual({ status: 'success' });
});
