import { boxAround, encloses } from '@/canvas/model/boxes';
import { withCollapsedFoldHostSize } from '@/canvas/model/folds/deckCard';
import {
  type Box,
  nodeDisplaySize,
  offsetBetween,
  orderGroupMembers,
  parentsOf,
  shifted,
} from '@/canvas/model/geometry';
import { mapList } from '@/canvas/model/lists';
import { withData } from '@/canvas/model/nodeData';
import { nodesById } from '@/canvas/model/nodeIndex';
import { type CanvasNode, isGroup, type Point } from '@/canvas/model/records';
import { withSize } from '@/projects/nodePatches';
import { frameAround, groupBorderInset, groupEdgePadding } from '../flow/grouping/frame';

export const groupArrangeOptions = [
  { value: 'grid', label: '宫格排列' },
  { value: 'row', label: '水平排列' },
  { value: 'column', label: '垂直排列' },
] as const;

export type GroupLayout = (typeof groupArrangeOptions)[number]['value'];

const firstCell = { x: 50, y: 100 };
const gap = 40;

export interface Member extends Box {
  id: string;
}

/** The visible nodes directly in a group, or outside all groups, at their places in it. A deck counts as one card. */
export function visibleMembers(nodes: CanvasNode[], groupId?: string): Member[] {
  return withCollapsedFoldHostSize(nodes)
    .filter(({ parentId, hidden }) => (parentId || undefined) === groupId && !hidden)
    .map(node => ({ id: node.id, ...node.position, ...nodeDisplaySize(node) }));
}

/** Where each track begins, and at the end where a further one would. */
function trackStarts(start: number, sizes: readonly number[]): number[] {
  const starts = [start];
  for (const size of sizes) starts.push((starts.at(-1) ?? start) + size + gap);
  return starts;
}

/** Nodes that stand there already keep their identity. */
export function withPositions(nodes: CanvasNode[], positions: ReadonlyMap<string, Point>): CanvasNode[] {
  return mapList(nodes, node => {
    const position = positions.get(node.id) ?? node.position;
    return position.x === node.position.x && position.y === node.position.y ? node : { ...node, position };
  });
}

/** The members in a row, a column or a grid, and the frame around them. The same list when nothing changes. */
export function arrangeGroup(nodes: CanvasNode[], groupId: string, layout: GroupLayout): CanvasNode[] {
  const group = nodesById(nodes).get(groupId);
  const members = orderGroupMembers(visibleMembers(nodes, groupId));
  if (!group || !isGroup(group) || members.length === 0) return nodes;
  const columns =
    layout === 'row' ? members.length : layout === 'column' ? 1 : Math.ceil(Math.sqrt(members.length));
  const cells = members.map((member, index) => ({
    ...member,
    column: index % columns,
    row: Math.floor(index / columns),
  }));
  const widths: number[] = [];
  const heights: number[] = [];
  for (const { column, row, width, height } of cells) {
    widths[column] = Math.max(widths[column] ?? 0, width);
    heights[row] = Math.max(heights[row] ?? 0, height);
  }
  const [xs, ys] = [trackStarts(firstCell.x, widths), trackStarts(firstCell.y, heights)];
  const reach = (starts: number[]) => (starts.at(-1) ?? 0) - gap + groupEdgePadding + groupBorderInset;
  const sized = withSize(group, { width: reach(xs), height: reach(ys) });
  const arranged = group.data.layout === layout ? sized : withData(sized, { layout });
  const positions = new Map(
    cells.map(({ id, column, row }) => [id, { x: xs[column] ?? 0, y: ys[row] ?? 0 }]),
  );
  return mapList(withPositions(nodes, positions), node => (node === group ? arranged : node));
}

/** Widens a group where members stick out. Nothing moves on the screen. */
export function growFrame(nodes: CanvasNode[], groupId: string): CanvasNode[] {
  const byId = nodesById(nodes);
  const group = byId.get(groupId);
  const members = visibleMembers(nodes, groupId);
  const content = boxAround(members);
  if (!group || !content) return nodes;
  const frame = { x: 0, y: 0, ...nodeDisplaySize(group) };
  // Frames that share an edge can't be told apart, and one name would cover the other.
  const isHeld = (member: Member) =>
    encloses(frame, byId.get(member.id)?.type === 'group' ? frameAround(member) : member);
  if (members.every(isHeld)) return nodes;
  const grown = boxAround([frame, frameAround(content)]) ?? frame;
  return nodes.map(node => {
    if (node === group) return { ...withSize(group, grown), position: shifted(group.position, grown) };
    return node.parentId === groupId ? { ...node, position: offsetBetween(grown, node.position) } : node;
  });
}

/** Widens a group where members stick out, and then the groups around it. */
export function growToHoldMembers(nodes: CanvasNode[], groupId: string): CanvasNode[] {
  const group = nodesById(nodes).get(groupId);
  return (group ? [group, ...parentsOf(group, nodes)] : []).map(({ id }) => id).reduce(growFrame, nodes);
}
