import { group, node } from '@tests/builders/canvas';
import { expect, onTestFinished, test } from 'vitest';
import { openDocument } from '../openDocument';
import { installCanvas, undoRouter } from '../openHistory';
import { moveClear } from './moveClear';
import { placeAtPoint } from './placeInView';
import { placeNearAnchor, provideShownCanvas } from './placeNearAnchor';

const block = { width: 300, height: 300 };

test('a result goes to the right of a node at the edge of the view, and never under an open card', () => {
  const card = { x: -150, y: 312, width: 600, height: 240 };
  const clear = { left: -800, top: 0, width: 1200, height: 700 };
  onTestFinished(provideShownCanvas(() => ({ clear, covered: [card] })));
  const source = node('source');
  const place = (nodes = [source]) => placeNearAnchor({ nodes, anchorId: 'source', block });
  expect(place()).toEqual({ position: { x: 324, y: 0 }, reveal: true });
  const { position } = place([source, node('earlier', {}, { at: [324, 0] })]);
  expect(position.y + block.height <= card.y || position.x >= 450 || position.y >= 552).toBe(true);
});

test('a result that must make way stays in its group where that has room', () => {
  const made = `node-${Date.now() + 1}-abcdef`;
  const member = { parentId: 'scene' };
  const film = node(made, {}, { at: [50, 450], style: { width: 533, height: 300 }, ...member });
  const neighbour = node('neighbour', {}, { at: [374, 450], ...member });
  installCanvas({ nodes: [group('scene', { style: { width: 800, height: 800 } }), film, neighbour] });
  moveClear(made, { x: 50, y: 450, ...block });
  expect(openDocument.node(made)?.position).toEqual({ x: 50, y: 126 });
});

test('a film that comes wider than its room moves off its neighbour; older nodes lie as the user left them', () => {
  const made = `node-${Date.now() + 1}-abcdef`;
  for (const [id, x, y] of [
    [made, 0, 324],
    ['node-1000-abcdef', 0, 0],
  ] as const) {
    const film = node(id, {}, { width: 533, style: { width: 533, height: 300 } });
    installCanvas({ nodes: [film, node('neighbour', {}, { at: [324, 0] })] });
    moveClear(id, { x: 0, y: 0, ...block });
    expect(openDocument.node(id)?.position).toEqual({ x, y });
  }
});

test('a result that has made way stays there when the move of another node is undone', () => {
  const made = `node-${Date.now() + 1}-abcdef`;
  const film = node(made, {}, { width: 533, style: { width: 533, height: 300 } });
  installCanvas({
    nodes: [film, node('neighbour', {}, { at: [324, 0] }), node('other', {}, { at: [0, 2000] })],
  });
  undoRouter.recordCanvasPositionHistory();
  openDocument.setNodes(nodes =>
    nodes.map(each => (each.id === 'other' ? { ...each, position: { x: 0, y: 3000 } } : each)),
  );
  moveClear(made, { x: 0, y: 0, ...block });
  undoRouter.handleUndo();
  expect(openDocument.nodes.map(({ position }) => position.y)).toEqual([324, 0, 2000]);
});

test('a node comes where the user points, and beside what it would cover', () => {
  const scene = group('scene', { at: [0, -1000], style: { width: 800, height: 800 } });
  installCanvas({ nodes: [scene, node('film', {}, { at: [100, 30] })] });
  expect(placeAtPoint({ x: 100, y: -900 }, block)).toEqual({ x: 100, y: -900 });
  expect(placeAtPoint({ x: 500, y: 0 }, block)).toEqual({ x: 500, y: 0 });
  expect(placeAtPoint({ x: 0, y: 10 }, block)).toEqual({ x: 424, y: 10 });
  // A line that is dropped below a node begins half a node higher.
  expect(placeAtPoint({ x: 150, y: 200 }, block)).toEqual({ x: 150, y: 354 });
});
