import { syncFoldGroupAnchors } from '@/canvas/model/folds/multiStack';
import { type Box, nodeDisplaySize } from '@/canvas/model/geometry';
import { nodesById } from '@/canvas/model/nodeIndex';
import { defaultGap } from '@/canvas/model/placement/findFreePlacement';
import type { CanvasNode, Point, Size } from '@/canvas/model/records';
import { growFrame, type Member, visibleMembers, withPositions } from './arrangeGroup';

/** Members that stand closer than this keep their distance, and the others keep as much. */
const usualGap = 40;

type Axis = readonly [
  start: 'x' | 'y',
  size: 'width' | 'height',
  across: 'x' | 'y',
  breadth: 'width' | 'height',
];

const axes: readonly Axis[] = [
  ['x', 'width', 'y', 'height'],
  ['y', 'height', 'x', 'width'],
];

const areInLine = (a: Box, b: Box, [, , across, breadth]: Axis) =>
  a[across] < b[across] + b[breadth] && b[across] < a[across] + a[breadth];

/**
 * Makes room for a member that has grown: all members that begin behind its middle move by the same distance, so that
 * lines, columns and the order of the pictures stay.
 */
function shiftTogether(members: Member[], grown: Member, before: Size): Member[] {
  let shifted = members;
  for (const axis of axes) {
    const [start, size] = axis;
    const middle = grown[start] + before[size] / 2;
    const edge = grown[start] + grown[size];
    const isBehind = (member: Member) => member.id !== grown.id && member[start] >= middle;
    const wanted = shifted
      .filter(member => isBehind(member) && areInLine(member, grown, axis))
      .map(member => {
        const distance = member[start] - grown[start] - before[size];
        const isTight = member[start] - edge < Math.min(defaultGap, distance);
        return isTight ? edge + Math.min(usualGap, distance) - member[start] : 0;
      });
    const by = Math.max(0, ...wanted);
    if (by > 0)
      shifted = shifted.map(member =>
        isBehind(member) ? { ...member, [start]: member[start] + by } : member,
      );
  }
  return shifted;
}

/** Around a group only that moves which its frame would cover, and what that would cover in turn. */
function pushAlong(others: Member[], grown: Member, before: Size): Member[] {
  let places = others;
  for (const axis of axes) {
    const [start, size] = axis;
    const edge = grown[start] + before[size];
    const settled = [grown];
    const pushed = new Map<string, Member>();
    for (const other of places.toSorted((a, b) => a[start] - b[start])) {
      if (other.id === grown.id || other[start] < edge) continue;
      const ends = settled.filter(box => areInLine(box, other, axis)).map(box => box[start] + box[size]);
      const end = Math.max(...ends);
      if (end <= other[start]) continue;
      const moved = { ...other, [start]: end + defaultGap };
      settled.push(moved);
      pushed.set(other.id, moved);
    }
    places = places.map(other => pushed.get(other.id) ?? other);
  }
  return places;
}

/** The nodes after a member of a group has grown: its neighbours make way in order, and so do those of the group. */
export function makeRoom(nodes: CanvasNode[], memberId: string, before: Size): CanvasNode[] {
  const byId = nodesById(nodes);
  const group = byId.get(byId.get(memberId)?.parentId ?? '');
  const siblings = visibleMembers(nodes, group?.id);
  const grown = siblings.find(({ id }) => id === memberId);
  if (!grown) return nodes;
  const places = (group ? shiftTogether : pushAlong)(siblings, grown, before);
  const moved = withPositions(nodes, new Map<string, Point>(places.map(({ id, x, y }) => [id, { x, y }])));
  const roomy = moved === nodes ? nodes : syncFoldGroupAnchors(moved);
  return group ? makeRoom(growFrame(roomy, group.id), group.id, nodeDisplaySize(group)) : roomy;
}
