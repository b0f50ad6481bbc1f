import { expect, test } from 'vitest';
import { clampBarOffset, dockedPanelPosition } from './controls/barPlacement';
import { findNearestNode } from './loading/findNearestNode';
import { applySnapGuides } from './moving/snapping';
import { revealing, zoomedAt } from './viewport/viewMath';

const box = (x: number, y: number, width = 100, height = 100) => ({ x, y, width, height });

test.each([
  ['5 units from an edge', box(105, 500, 40), { x: -5, y: 0 }, [100]],
  ['7 units from it', box(107, 500, 40), { x: 0, y: 0 }, []],
  ['exactly in line', box(0, 500), { x: 0, y: 0 }, [0, 50, 100]],
])('a box %s', (_, moving, shift, positions) => {
  expect(applySnapGuides(moving, [box(0, 0)], 6)).toEqual({
    shift,
    guides: positions.map(position => ({ axis: 'x', position })),
  });
});

test.each([
  ['inside', box(24, 24), { x: 0, y: 0 }],
  ['beyond the right and the top', box(1000, -50), { x: -124, y: 74 }],
  ['wider than the view', box(300, 100, 2000), { x: -276, y: 0 }],
])('revealing a box that is %s', (_, hidden, moved) => {
  expect(revealing(hidden, { x: 0, y: 0, zoom: 1 }, box(0, 0, 1000, 600))).toEqual({
    ...moved,
    zoom: 1,
  });
});

test('zooming keeps what is under the pointer there', () => {
  expect(zoomedAt({ x: 100, y: 0, zoom: 1 }, { x: 300, y: 200 }, 2)).toEqual({ x: -100, y: -200, zoom: 2 });
});

test('a node that only touches the view is not in it', () => {
  const placed = [{ box: box(900, 0) }, { box: box(100, 0) }];
  expect(findNearestNode(placed, box(0, 0))).toEqual({ hasVisible: false, nearestCenter: { x: 150, y: 50 } });
});

test.each([
  ['beyond the canvas', 5000, undefined, 872],
  ['under the left of the console', 320, { left: 300, right: 700 }, 250],
  ['under its right', 600, { left: 300, right: 700 }, 694],
  ['under a console that leaves no room', 400, { left: 10, right: 990 }, 400],
])('the control bar, dragged %s', (_, requested, dock, offset) => {
  expect(clampBarOffset(requested, { canvasWidth: 1000, barWidth: 100, toggleWidth: 28, dock })).toBe(offset);
});

test('a panel of the bar stays inside the canvas', () => {
  const bar = { left: 900, bottom: 24, height: 36 };
  expect(dockedPanelPosition(bar, { width: 200, height: 700 }, { width: 1000, height: 600 })).toEqual({
    left: 786,
    bottom: 24,
  });
});
