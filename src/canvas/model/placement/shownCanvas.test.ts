import { group, node } from '@tests/builders/canvas';
import { expect, onTestFinished, test } from 'vitest';
import { installCanvas } from '../openHistory';
import { moveClear } from './moveClear';
import { placeAround, placeAtPoint } from './placeInView';
import { placeNearAnchor, provideShownCanvas } from './placeNearAnchor';

const block = { width: 300, height: 300 };

test('a result goes to the right of a node at the edge of the view, and never under an open card', () => {
  const card = { x: -150, y: 312, width: 600, height: 240 };
  const clear = { x: -800, y: 0, width: 1200, height: 700 };
  onTestFinished(provideShownCanvas(() => ({ clear, covered: [card] })));
  const source = node('source');
  const place = (nodes = [source]) => placeNearAnchor({ nodes, anchorId: 'source', block });
  expect(place()).toEqual({ position: { x: 324, y: 0 }, reveal: true });
  const { position } = place([source, node('earlier', {}, { at: [324, 0] })]);
  expect(position.y + block.height <= card.y || position.x >= 450 || position.y >= 552).toBe(true);
});

test.each([
  ['in its group', 800, [324, 0]],
  ['beside it, when only half of it has room there', 500, [524, 0]],
])('a result lies next to its source %s', (_, width, place) => {
  const scene = group('scene', { style: { width, height: 800 } });
  const nodes = [scene, node('source', {}, { parentId: 'scene' })];
  const { position } = placeNearAnchor({ nodes, anchorId: 'source', block });
  expect(Object.values(position)).toEqual(place);
});

test('a film that comes wider than its room moves off its neighbour; older nodes lie as the user left them', () => {
  const made = `node-${Date.now() + 1}-abcdef`;
  const old = 'node-1000-abcdef';
  const rerun = { loadingStartedAt: Date.now() + 1 };
  for (const [id, data, y] of [
    [made, {}, 348],
    [old, {}, 0],
    [old, rerun, 348],
  ] as const) {
    const film = node(id, data, { width: 533, style: { width: 533, height: 300 } });
    const [moved] = moveClear([film, node('neighbour', {}, { at: [324, 0] })], id, block);
    expect(moved?.position).toEqual({ x: 0, y });
  }
});

test('a node comes where the user points, and beside what it would cover', () => {
  const scene = group('scene', { at: [0, -1000], style: { width: 800, height: 800 } });
  installCanvas({ nodes: [scene, node('film', {}, { at: [100, 30] })] });
  expect(placeAtPoint({ x: 100, y: -900 }, block)).toEqual({ x: 100, y: -900 });
  expect(placeAtPoint({ x: 500, y: 0 }, block)).toEqual({ x: 500, y: 0 });
  expect(placeAtPoint({ x: 0, y: 10 }, block)).toEqual({ x: 424, y: 10 });
  // A line that is dropped below a node begins half a node higher.
  expect(placeAtPoint({ x: 150, y: 200 }, block)).toEqual({ x: 150, y: 378 });
});

test.each([
  ['where there is room', [-350, 0], [-350, 0]],
  ['in a frame', [20, -900], [20, -900]],
  ['left of a column', [-100, 300], [-324, 300]],
  ['above its first picture, but for the name', [50, -150], [50, -348]],
  ['between two columns that are too close', [330, 10], [748, 10]],
])('a node that is made %s covers nothing, and lies around the point', (_, [x = 0, y = 0], place) => {
  const column = [0, 348, 696].map((top, at) => node(`${at}`, {}, { at: [0, top] }));
  const frame = group('scene', { at: [0, -1000], style: { width: 800, height: 500 } });
  installCanvas({ nodes: [frame, ...column, node('beside', {}, { at: [424, 0] })] });
  expect(Object.values(placeAround({ x, y }, block))).toEqual(place);
});
