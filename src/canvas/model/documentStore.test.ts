import { connect, node } from '@tests/builders/canvas';
import { expect, it, vi } from 'vitest';
import { createDocumentStore } from './documentStore';

it('wakes only those who look at what changed', () => {
  const store = createDocumentStore({ nodes: [node('a'), node('b')] });
  const heard = { a: vi.fn(), b: vi.fn(), ids: vi.fn(), nodes: vi.fn(), connections: vi.fn() };
  store.subscribeNode('a', heard.a);
  const stop = store.subscribeNode('b', heard.b);
  store.subscribe('nodeIds', heard.ids);
  store.subscribe('nodes', heard.nodes);
  store.subscribe('connections', heard.connections);
  const counts = () => Object.values(heard).map(listener => listener.mock.calls.length);
  const { nodeIds } = store;

  store.setNodes(nodes => nodes.map(item => (item.id === 'a' ? { ...item, selected: true } : item)));
  expect(counts()).toEqual([1, 0, 0, 1, 0]);
  expect(store.nodeIds).toBe(nodeIds);

  store.setNodes(nodes => nodes);
  expect(counts()).toEqual([1, 0, 0, 1, 0]);

  store.setNodes(nodes => nodes.filter(({ id }) => id === 'a'));
  expect(counts()).toEqual([1, 1, 1, 2, 0]);
  expect(store.nodeIds).toEqual(['a']);

  stop();
  store.setNodes([...store.nodes, node('b')]);
  expect(counts()).toEqual([1, 1, 2, 3, 0]);
});

it('shows nodes and connections that change together at once, also to a listener after one that fails', () => {
  const store = createDocumentStore();
  vi.spyOn(console, 'error').mockReturnValue();
  store.subscribe('nodes', () => {
    throw new Error('broken view');
  });
  const seen: number[][] = [];
  store.subscribe('nodes', () => seen.push([store.nodes.length, store.connections.length]));
  store.change({ nodes: [node('a'), node('b')], connections: [connect('a', 'b')] });
  expect(seen).toEqual([[2, 1]]);
});
