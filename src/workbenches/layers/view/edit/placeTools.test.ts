import { expect, it } from 'vitest';
import { placeTools } from './placeTools';

const node = { width: 600, height: 600 };
const bar = { width: 300, height: 40 };
const panel = { width: 340, height: 80 };

it.each([
  ['over a layer in the middle', { x: 0.4, y: 0.4, w: 0.2, h: 0.2 }, 192, 368],
  ['under one at the top, the panel under the bar', { x: 0.4, y: 0, w: 0.2, h: 0.2 }, 128, 176],
  ['inside one that fills the node, the panel beside the bar', { x: 0, y: 0, w: 1, h: 1 }, 8, 520],
])('stands %s', (_, frame, barTop, panelTop) => {
  const places = placeTools(frame, node, bar, panel);
  expect([places.bar.y, places.panel.y].map(Math.round)).toEqual([barTop, panelTop]);
});

it('overhangs a small node evenly, and never covers one tool with the other', () => {
  const places = placeTools({ x: 0, y: 0, w: 1, h: 1 }, { width: 90, height: 100 }, bar, panel);
  expect(places.bar.x).toBe(-105);
  expect(places.panel.y).toBeGreaterThanOrEqual(places.bar.y + bar.height);
});
