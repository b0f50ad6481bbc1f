import { node } from '@tests/builders/canvas';
import { openCanvas } from '@tests/builders/openCanvas';
import { describe, expect, it } from 'vitest';
import type { Box } from '../geometry';
import { findFreePlacement, type VisibleArea } from './findFreePlacement';
import { placeNearAnchor } from './placeNearAnchor';

const box = (x: number, y: number, width = 300, height = 300): Box => ({ x, y, width, height });
const block = { width: 300, height: 300 };
const view: VisibleArea = { left: 0, top: 0, width: 2000, height: 1200 };
const lowView: VisibleArea = { ...view, height: 700 };

describe('a new block', () => {
  it.each<[string, Box | null, Box[], VisibleArea | null, [number, number], boolean]>([
    ['stands right of its anchor', box(0, 0), [], null, [324, 0], false],
    [
      'goes below a node that is there, with room for its name',
      box(0, 0),
      [box(324, 0)],
      null,
      [324, 348],
      false,
    ],
    ['passes a whole column', box(0, 0), [0, 1, 2].map(row => box(324, row * 324)), null, [324, 996], false],
    ['fits where exactly a gap is left', box(0, 0), [box(648, 0)], null, [324, 0], false],
    ['stands in the middle without an anchor', null, [], view, [850, 462], false],
    ['stays in a row though the middle has moved', null, [box(850, 216)], lowView, [1174, 216], false],
    ['stays beside an anchor that is off screen', box(5000, 0), [], view, [5324, 0], false],
  ])('%s', (_, anchor, occupied, viewport, [x, y], reveal) => {
    expect(findFreePlacement({ anchor, block, occupied, viewport })).toEqual({ position: { x, y }, reveal });
  });

  it('takes the nearest free place when something shifted blocks the column', () => {
    const occupied = [box(0, 0), box(400, 0)];
    expect(findFreePlacement({ anchor: box(0, 0), block, occupied }).position).toEqual({ x: 724, y: 0 });
  });

  it('of nodes that come from elsewhere goes where there is room here', () => {
    const occupied = [box(324, 0)];
    const placed = findFreePlacement({ anchor: box(0, 0), block: box(9000, 9000), occupied });
    expect(placed.position).toEqual({ x: 324, y: 348 });
  });

  it('stays on screen beside an anchor at its edge', () => {
    const anchor = box(1500, 300);
    const placed = findFreePlacement({ anchor, block, occupied: [anchor], viewport: view });
    expect(placed.reveal).toBe(false);
    expect(placed.position.x).toBe(2000 - 24 - 300);
    expect(placed.position.y).toBeGreaterThanOrEqual(624);
  });

  it('asks to be shown when the screen is full', () => {
    const occupied = [box(0, 0, 2000, 1200)];
    const placed = findFreePlacement({ anchor: box(100, 100), block, occupied, viewport: view });
    expect(placed.reveal).toBe(true);
  });
});

it('a folded node is answered beside the card of its stack, also inside a multi-stack', () => {
  const canvas = openCanvas([
    node('lead', {}, { at: [0, 2000] }),
    node('leadMember', {}, { at: [0, 4000] }),
    node('deck', {}, { at: [0, 6000] }),
    node('member', {}, { at: [0, 8000] }),
  ]);
  canvas.fold('lead', ['leadMember']);
  canvas.fold('deck', ['member']);
  canvas.stack(['lead', 'deck']);
  const { position } = placeNearAnchor({ nodes: canvas.document.nodes, anchorId: 'member', block });
  expect(position).toEqual({ x: 225 + 24, y: 2000 });
});
