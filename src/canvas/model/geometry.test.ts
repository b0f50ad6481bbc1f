import { group, node } from '@tests/builders/canvas';
import { describe, expect, it } from 'vitest';
import {
  findContainingGroup,
  getNodeAbsolutePosition,
  normalizeParentNodeOrder,
  placeAtAbsolutePosition,
} from './geometry';

describe('positions in nested groups', () => {
  const nodes = [
    node('leaf', {}, { at: [5, 5], parentId: 'inner' }),
    group('inner', { at: [20, 20], parentId: 'outer' }),
    group('outer', { at: [100, 100] }),
  ];
  const [leaf] = nodes as [(typeof nodes)[0]];

  it('add up, and a node keeps its place when it changes its group', () => {
    expect(getNodeAbsolutePosition(leaf, nodes)).toEqual({ x: 125, y: 125 });
    const limited = { ...leaf, extent: 'parent' };
    const moved = placeAtAbsolutePosition(limited, { x: 125, y: 125 }, 'outer', nodes);
    expect(moved).toMatchObject({ parentId: 'outer', position: { x: 25, y: 25 } });
    expect(moved).not.toHaveProperty('extent');
  });

  it('need parents before their children', () => {
    const ordered = normalizeParentNodeOrder(nodes);
    expect(ordered.map(({ id }) => id)).toEqual(['outer', 'inner', 'leaf']);
    expect(normalizeParentNodeOrder(ordered)).toBe(ordered);
  });

  it('end where groups stand in each other', () => {
    const ring = [group('a', { at: [1, 0], parentId: 'b' }), group('b', { at: [2, 0], parentId: 'a' })];
    expect(getNodeAbsolutePosition(ring[0] as (typeof ring)[0], ring)).toEqual({ x: 3, y: 0 });
    expect(normalizeParentNodeOrder(ring)).toHaveLength(2);
  });
});

it.each([
  ['15 outside the edge', [-165, 0], 'big'],
  ['25 outside the edge', [-175, 0], undefined],
  ['inside two groups', [300, 0], 'small'],
])('a node with its centre %s lies in the smaller group around it', (_, at, expected) => {
  const dropped = node('n', {}, { at: at as [number, number] });
  const groups = [
    group('big', { at: [0, 0], style: { width: 1000, height: 1000 } }),
    group('small', { at: [300, 0] }),
  ];
  expect(findContainingGroup(dropped, groups, [dropped, ...groups])?.id).toBe(expected);
});
