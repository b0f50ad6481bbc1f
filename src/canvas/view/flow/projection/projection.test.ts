import { connect, group, node } from '@tests/builders/canvas';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { createDocumentStore } from '@/canvas/model/documentStore';
import { withData } from '@/canvas/model/nodeData';
import type { CanvasConnection, CanvasNode } from '@/canvas/model/records';
import { selectExactly } from '@/canvas/model/selection';
import { createProjection } from './projection';
import { remapFoldedConnections } from './remapFoldedConnections';

afterEach(() => void vi.useRealTimers());

const view = { x: 0, y: 0, width: 1000, height: 1000 };
const at = (id: string, x: number, y = 0) => node(id, {}, { at: [x, y] });
const grid = (count: number, pitch: number) =>
  Array.from({ length: count }, (_, index) =>
    at(`n${index}`, (index % 20) * pitch, Math.floor(index / 20) * pitch),
  );

function project(nodes: CanvasNode[], connections: CanvasConnection[] = []) {
  const document = createDocumentStore({ nodes, connections });
  const projection = createProjection(document);
  onTestFinished(projection.start(view, 1));
  return { document, projection, ids: () => projection.getSnapshot().nodes.map(({ id }) => id) };
}

test('the kit gets what is near the view: with its groups, and with both ends of what crosses it', () => {
  const member = node('member', {}, { at: [-9000, 0], parentId: 'g' });
  const nodes = [
    group('g', { at: [9100, 0] }),
    member,
    at('left', -9000),
    at('right', 9000),
    at('far', 20_000),
  ];
  const { projection, ids } = project(nodes, [connect('left', 'right'), connect('right', 'far')]);
  expect(ids()).toEqual(['g', 'member', 'left', 'right']);
  expect(projection.getSnapshot().edges).toHaveLength(1);

  projection.lookAt({ ...view, x: 20_000 }, 1);
  expect(ids()).toEqual(['right', 'far']);
});

test('progress wakes nobody, and a selection makes new objects only for what it changes', () => {
  const { document, projection } = project([at('a', 0), at('b', 400)]);
  const [a, b] = projection.getSnapshot().nodes;
  const listener = vi.fn();
  projection.subscribe(listener);
  document.setNodes(nodes => nodes.map(other => withData(other, { progress: 40 })));
  expect(listener).not.toHaveBeenCalled();

  document.setNodes(nodes => selectExactly(nodes, ['a']));
  expect(projection.getSnapshot().nodes[0]).toEqual({ ...a, selected: true });
  expect(projection.getSnapshot().nodes[1]).toBe(b);
});

test('what a drag brings into view is shown, while the document stays as it is', () => {
  const { document, projection } = project([at('a', 0), at('far', 5000)]);
  const before = document.nodes;
  const ids = new Set(['a', 'far']);
  projection.applyFrame({ rootIds: ids, movingIds: ids, offset: { x: -4500, y: 0 } });
  expect(projection.getSnapshot().nodes).toMatchObject([{ id: 'far', position: { x: 500, y: 0 } }]);
  expect(document.nodes).toBe(before);
});

test('a selected group lies below other cards, and above them while it is dragged', () => {
  const { projection } = project([{ ...group('g'), selected: true }, at('a', 0)]);
  const isAbove = () => {
    const [frame, card] = projection
      .getSnapshot()
      .nodes.map(({ zIndex = 0, selected }) => (selected ? zIndex + 1000 : zIndex));
    return Number(frame) > Number(card);
  };
  const ids = new Set(['g']);
  const drag = { rootIds: ids, movingIds: ids, offset: { x: 10, y: 0 } };
  const seen = [undefined, drag, undefined].map(frame => {
    projection.applyFrame(frame);
    return isAbove();
  });
  expect(seen).toEqual([false, true, false]);
});

test.each([
  [48, 'lit'],
  [49, 'linked'],
])('%i connections at the selection are %s', (count, emphasis) => {
  const others = Array.from({ length: count }, (_, index) => at(`n${index}`, 9000));
  const { projection } = project(
    [{ ...at('hub', 0), selected: true }, ...others],
    others.map(({ id }) => connect('hub', id)),
  );
  expect(projection.getSnapshot().edges.map(({ data }) => data?.emphasis)).toEqual(
    Array(count).fill(emphasis),
  );
});

test('a full view opens with sixteen nodes, and has all within two seconds', () => {
  vi.useFakeTimers();
  const { projection, ids } = project(grid(400, 50));
  expect(ids()).toHaveLength(16);
  projection.release('n0');
  expect(ids()).toContain('n0');
  vi.advanceTimersByTime(2000);
  expect(ids()).toHaveLength(400);
  expect(projection.getSnapshot().hydrating).toBe(false);
});

test('with hundreds of nodes in view the kit has only the one at hand', () => {
  const { projection, ids } = project(grid(400, 2000));
  projection.lookAt({ ...view, width: 50_000, height: 50_000 }, 0.02);
  projection.hold('n7');
  expect(ids()).toEqual(['n7']);
  projection.lookAt(view, 1);
  expect(ids()).toEqual(['n0', 'n7']);
});

test('connections of folded cards are drawn from their deck, once', () => {
  const anchor = { x: 0, y: 0 };
  const card = (id: string, foldedInto: string) => node(id, { foldedInto }, { hidden: true });
  const nodes = [
    node('lead', { foldStack: { memberIds: ['a', 'b'], anchor }, foldGroup: { deckIds: ['deck'], anchor } }),
    node('deck', { foldStack: { memberIds: ['c'], anchor }, foldGroupOf: 'lead' }, { hidden: true }),
    ...[card('a', 'lead'), card('b', 'lead'), card('c', 'deck')],
    ...[node('x'), node('y'), node('z'), node('hidden', {}, { hidden: true })],
  ];
  const stored = ['a x', 'b x', 'a b', 'c y', 'a z', 'z lead', 'hidden x'].map(pair =>
    connect(...(pair.split(' ') as [string, string])),
  );
  const drawn = remapFoldedConnections(nodes, stored).map(({ source, target }) => `${source} ${target}`);
  expect(drawn).toEqual(['z lead', 'lead x', 'lead y']);
});
