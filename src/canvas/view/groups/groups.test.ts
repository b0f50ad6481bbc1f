/*
 * Checks the geometry of groups and selections on small node lists, without rendering anything.
 * The first half arranges members in a frame, then lets them change shape and demands that order,
 * distance and frame survive. The second half covers tidying, from the graphs built out of nodes
 * to the places computed for them, and then the menu and the toolbar of a selection. Expected
 * places are exact numbers where the layout is fixed, and otherwise properties such as "nothing
 * overlaps".
 */
import { connect, group, node } from '@tests/builders/canvas';
import { describe, expect, test } from 'vitest';
import { encloses } from '@/canvas/model/boxes';
import { type Box, nodeAbsoluteBox, orderGroupMembers } from '@/canvas/model/geometry';
import { overlaps } from '@/canvas/model/placement/boxSearch';
import type { CanvasNode } from '@/canvas/model/records';
import { withSize } from '@/projects/nodePatches';
import { createLayout } from '../flow/projection/layout';
import { arrangeGroup, growToHoldMembers, visibleMembers } from './arrangeGroup';
import { graphsToLayOut, keepClear } from './layout/autoLayout';
import { type LayoutGraph, layOutGraph } from './layout/layOutGraph';
import { makeRoom } from './makeRoom';
import { placeAboveSelection, placeAtTop } from './selection/followSelection';
import { collectSelectionSources, menuRequestFor } from './selection/selectionSources';

/**
 * Positions are relative to the frame of 'g', not to the canvas.
 */
const member = (id: string, x: number, y: number, width = 300) =>
  node(id, {}, { parentId: 'g', at: [x, y], style: { width, height: 300 } });

describe('arranging a group', () => {
  // The list order c, b, a is the reverse of the reading order. b begins 20 above a and still
  // reads after it, because both stand in one line.
  const nodes = [group('g'), member('c', 0, 400), member('b', 500, -20), member('a', 0, 0, 400)];

  // Places are listed as c, b, a. Members begin at 50,100 with gaps of 40: b stands at 50 + 400 +
  // 40 = 490 in the grid, and the frame ends 50 behind the last member, at 490 + 300 + 50 = 840.
  test.each([
    { layout: 'grid', places: ['50,440', '490,100', '50,100'], size: { width: 840, height: 790 } },
    { layout: 'row', places: ['830,100', '490,100', '50,100'], size: { width: 1180, height: 450 } },
    { layout: 'column', places: ['50,780', '50,440', '50,100'], size: { width: 500, height: 1130 } },
  ] as const)('as a $layout, in reading order, and only once', ({ layout, places, size }) => {
    const arranged = arrangeGroup(nodes, 'g', layout);
    expect(arranged.slice(1).map(({ position }) => `${position.x},${position.y}`)).toEqual(places);
    expect(arranged[0]).toMatchObject({ style: size, data: { layout } });
    // toBe asks for the very same array: arranging what is already arranged must not produce a
    // change.
    expect(arrangeGroup(arranged, 'g', layout)).toBe(arranged);
  });

  test('a deck takes one cell of the size of its card', () => {
    const host = node('a', { foldStack: { memberIds: ['b'], anchor: { x: 0, y: 0 } } }, { parentId: 'g' });
    const card = node('b', { foldedInto: 'a' }, { parentId: 'g', hidden: true });
    // With the margins of 50 on both sides, 325 leaves 225 for one cell. A cell for the hidden
    // card would make the frame wider.
    expect(arrangeGroup([group('g'), host, card], 'g', 'row')[0]?.style?.width).toBe(325);
  });

  test('frames grow around what sticks out, which stays where it is seen', () => {
    const before = [group('outer'), group('g', { parentId: 'outer', at: [10, 10] }), member('a', -500, 600)];
    const after = growToHoldMembers(before, 'g');
    // Compares absolute boxes, since a frame that grows to the left changes the relative position
    // of its members even though they stay where they are seen.
    const boxOf = (list: CanvasNode[], index: number) => nodeAbsoluteBox(list[index] as CanvasNode, list);
    expect(boxOf(after, 2)).toEqual(boxOf(before, 2));
    expect(encloses(boxOf(after, 0), boxOf(after, 1)) && encloses(boxOf(after, 1), boxOf(after, 2))).toBe(
      true,
    );
  });
});

describe('results of other shapes than their nodes', () => {
  const shapes = [
    [533, 300],
    [300, 533],
    [640, 274],
    [400, 300],
    [300, 300],
  ] as const;
  const idsOf = (nodes: CanvasNode[]) => orderGroupMembers(visibleMembers(nodes, 'g')).map(({ id }) => id);
  const boxes = (nodes: CanvasNode[]) => nodes.map(each => nodeAbsoluteBox(each, nodes));

  test.each(['grid', 'row', 'column'] as const)(
    'keep the order of a %s, cover nothing and stay in the frame',
    layout => {
      // Every layout runs with 2 to 9 members and 20 turns each; the turn decides both the order
      // of arrival and the shapes.
      for (let count = 2; count <= 9; count++) {
        for (let turn = 0; turn < 20; turn++) {
          const ids = Array.from({ length: count }, (_, index) => `${index}`);
          // The members start 10 apart in x, so their reading order equals their ids, which is
          // what idsOf is compared with later.
          const members = ids.map((id, index) => member(id, index * 10, 0));
          const beside = [node('right', {}, { at: [1900, 100] }), node('below', {}, { at: [100, 1500] })];
          let nodes: CanvasNode[] = arrangeGroup([group('g'), ...members], 'g', layout);
          const [frame] = boxes(nodes) as [Box];
          // A row of nine is already 50 + 9 × 300 + 8 × 40 + 50 = 3120 wide. A neighbour that the
          // frame covers before anything has grown would spoil the checks below, so it is left
          // out.
          nodes.push(...beside.filter(each => !overlaps(nodeAbsoluteBox(each, []), frame)));
          // They arrive in any order, all in one shape or each in its own.
          const arriving = ids.toSorted(
            (a, b) => ((Number(a) * 7 + turn) % 5) - ((Number(b) * 7 + turn) % 5),
          );
          for (const id of arriving) {
            // Turns 0 to 4 give all members the same shape. Later turns mix them: in turn 6 the
            // ids 0, 1 and 2 get the shapes 0, 1 and 2.
            const [width, height] = shapes[(turn < 5 ? turn : Number(id) * turn) % shapes.length] ?? [
              300, 300,
            ];
            // The node has its new size before makeRoom runs, so the old one is passed along. It
            // is 300 by 300 each time, as each member arrives just once.
            nodes = makeRoom(
              nodes.map(each => (each.id === id ? withSize(each, { width, height }) : each)),
              id,
              { width: 300, height: 300 },
            );
            // Checked after each arrival, so that an order lost halfway and regained later fails
            // too.
            expect(idsOf(nodes)).toEqual(ids);
          }
          const [grown, ...others] = boxes(nodes) as [Box, ...Box[]];
          expect(others.filter(box => others.some(other => other !== box && overlaps(box, other)))).toEqual(
            [],
          );
          // Together these two counts say that the members lie wholly inside the frame and that
          // the nodes beside it are not even touched.
          expect(others.filter(box => encloses(grown, box))).toHaveLength(count);
          expect(others.filter(box => overlaps(grown, box))).toHaveLength(count);
        }
      }
    },
  );
});

describe('tidying', () => {
  // All boxes start on one spot, with heights of 200, 290 and 380 in turn, so any distance between
  // them comes from the layout.
  const heap = (count: number) =>
    Array.from({ length: count }, (_, index) => ({
      id: `${index}`,
      x: 7,
      y: 9,
      width: 300,
      height: 200 + (index % 3) * 90,
    }));

  test('a group is one box that has the connections of its members', () => {
    const nodes = [group('g'), member('a', 0, 0), member('b', 400, 0), node('c', {}, { at: [900, 0] })];
    const layout = createLayout(nodes, [connect('a', 'b'), connect('c', 'b')]);
    // The link from a to b disappears inside 'g', and the one from c to b becomes one from c to
    // 'g'.
    expect(graphsToLayOut(layout)).toMatchObject([
      { boxes: [{ id: 'g' }, { id: 'c' }], links: [['c', 'g']] },
    ]);
    // Here 'g' itself is not asked for, so its members are the units, and the link from c is
    // dropped because c is not among them.
    expect(graphsToLayOut(layout, ['a', 'b'])).toMatchObject([{ links: [['a', 'b']] }]);
  });

  test('a selection lies on no other node afterwards', () => {
    const row = (y: number) => [0, 440].map(x => ({ id: `${x} ${y}`, x, y, width: 300, height: 300 }));
    // 'there' spans 340 to 640 and so covers part of the tidied box that begins at 440.
    const [tidied, others] = [row(0), [...row(340), { id: 'there', x: 340, y: 0, width: 300, height: 300 }]];
    const clear = keepClear(tidied, [...tidied, ...others]);
    expect(clear.filter(box => others.some(other => overlaps(other, box)))).toEqual([]);
    // Both boxes move by one offset: they stay 440 apart and level with each other.
    expect([(clear[1]?.x ?? 0) - (clear[0]?.x ?? 0), clear[1]?.y]).toEqual([440, clear[0]?.y]);
    // The lower row begins at 340, below the tidied boxes that end at 300, so nothing moves. The
    // tidied boxes are among the siblings too and must not count as obstacles to themselves.
    expect(keepClear(tidied, [...tidied, ...row(340)])).toEqual(tidied);
  });

  test('nothing overlaps, with rings and loose nodes too, and the corner stays', () => {
    // Each pair is split into two ids. They form a diamond of 0 to 3 and a directed ring of 4, 5
    // and 6; 7 to 11 stay loose.
    const links = ['01', '02', '13', '23', '45', '56', '64'].map(pair => [...pair]) as LayoutGraph['links'];
    const boxes = layOutGraph({ boxes: heap(12), links });
    expect(boxes.filter(box => boxes.some(other => other !== box && overlaps(box, other)))).toEqual([]);
    expect([Math.min(...boxes.map(({ x }) => x)), Math.min(...boxes.map(({ y }) => y))]).toEqual([7, 9]);
  });

  test('shots keep their order, and so does what is made of each', () => {
    const links = ['01', '02', '03', '04', '15', '26', '37', '48'].map(pair => [
      ...pair,
    ]) as LayoutGraph['links'];
    const places = new Map(layOutGraph({ boxes: heap(9), links }).map(({ id, y }) => [id, y]));
    // The ids go in scrambled, since the sort is stable and equal heights would otherwise pass
    // unnoticed.
    const fromAbove = (ids: string) => [...ids].sort((a, b) => (places.get(a) ?? 0) - (places.get(b) ?? 0));
    expect([fromAbove('4231').join(''), fromAbove('8675').join('')]).toEqual(['1234', '5678']);
  });

  // 400 boxes are the most that still go through the library; 5000 take the simpler way by
  // columns.
  test.each([400, 5000])('a chain of %i runs from left to right', count => {
    const links = heap(count - 1).map((_, index): [string, string] => [`${index}`, `${index + 1}`]);
    const xs = new Map(layOutGraph({ boxes: heap(count), links }).map(({ id, x }) => [id, x]));
    expect(links.every(([from, to]) => (xs.get(from) ?? 0) + 300 < (xs.get(to) ?? 0))).toBe(true);
  });
});

describe('a selection', () => {
  const nodes = [
    group('g'),
    node('picture', { image: 'a.png' }, { parentId: 'g' }),
    node('film', { video: 'a.mp4' }),
    node('blank', { mode: 'TEXT', prompt: '' }),
  ];

  // A member whose group is also selected is not counted again, and nodes without content or with
  // an unknown id feed nothing.
  test.each([
    {
      ids: ['picture', 'g', 'blank'],
      menu: { sourceNodeIds: ['g'], title: '引用选中的 1 个节点生成：', disabledKeys: [] },
    },
    { ids: ['film', 'picture'], menu: { sourceNodeIds: ['film', 'picture'], disabledKeys: ['image'] } },
    { ids: ['blank', 'gone'], menu: { sourceNodeIds: [], emptyHint: '选中的节点还没有内容' } },
  ])('of $ids offers what it can feed', ({ ids, menu }) => {
    expect(menuRequestFor(collectSelectionSources(ids, nodes))).toMatchObject(menu);
  });

  // The bar is centred 8 above the selection: 400 + 100 - 150 = 350 and 300 - 40 - 8 = 252. It
  // stays 12 from the edges, and a pane of 310 is too narrow for that, so it is centred there at
  // 5.
  test.each([
    { at: [400, 300], pane: 1000, place: { x: 350, y: 252 } },
    { at: [-900, 5], pane: 1000, place: { x: 12, y: 12 } },
    { at: [2000, 2000], pane: 1000, place: { x: 688, y: 548 } },
    { at: [0, 300], pane: 310, place: { x: 5, y: 252 } },
  ])('at $at keeps its bar in a pane of $pane', ({ at: [x = 0, y = 0], pane, place }) => {
    const bar = { width: 300, height: 40 };
    expect(
      placeAboveSelection({ x, y, width: 200, height: 200 }, bar, { x: 0, y: 0, width: pane, height: 600 }),
    ).toEqual(place);
  });

  // The bar prefers the middle, 500 - 150 = 350, and ends at the top of the room. A selection
  // reaching up there sends it 8 to the left, 450 - 300 - 8 = 142, or to the right, 500 + 8 = 508.
  // If neither side has room, it stays in the middle.
  test.each([
    { from: 'in the middle', x: 400, y: 60, left: 350 },
    { from: 'off its head', x: 450, y: 40, left: 142 },
    { from: 'to the side with room', x: 100, y: 0, left: 508 },
    { from: 'nowhere', x: 300, y: 0, width: 500, left: 350 },
  ])('has the bar at the top go $from', ({ x, y, width = 400, left }) => {
    const room = { x: 0, y: 48, width: 1000, height: 600 };
    const selection = { x, y, width, height: 200 };
    expect(placeAtTop(selection, { width: 300, height: 36 }, 500, room)).toEqual({ x: left, y: 12 });
  });
});
