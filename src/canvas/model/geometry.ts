import { oncePer } from '@/common/oncePer';
import { boxAround, centreOf, holdsPoint } from './boxes';
import { keepList, mapList } from './lists';
import { nodesById } from './nodeIndex';
import { type CanvasNode, isGroup, type Point, type Size } from './records';

export interface Box extends Point, Size {}

export function offsetBetween(from: Point, to: Point): Point {
  return { x: to.x - from.x, y: to.y - from.y };
}

export function shifted(point: Point, by: Point): Point {
  return { x: point.x + by.x, y: point.y + by.y };
}

/** How far outside a group's frame a node's centre may lie and still count as inside. */
const groupMargin = 20;

/** Where the groups of a list stand in it. They are few, which keeps all that asks for parents cheap. */
const placesOfGroups = oncePer((nodes: readonly CanvasNode[]): ReadonlyMap<string, number> => {
  const places = new Map<string, number>();
  for (let index = 0; index < nodes.length; index++) {
    const node = nodes[index] as CanvasNode;
    if (isGroup(node)) places.set(node.id, index);
  }
  return places;
});

/** A node's parent groups, the nearest first; a chain that closes on itself ends there. */
export function parentsOf(node: CanvasNode, nodes: readonly CanvasNode[]): CanvasNode[] {
  const parents: CanvasNode[] = [];
  const places = placesOfGroups(nodes);
  for (let child = node; child.parentId; ) {
    const parent = nodes[places.get(child.parentId) ?? -1];
    if (!parent || parent.id === node.id || parents.includes(parent)) break;
    parents.push(parent);
    child = parent;
  }
  return parents;
}

export function getNodeAbsolutePosition(node: CanvasNode, nodes: readonly CanvasNode[]): Point {
  if (!node.parentId) return node.position;
  let { x, y } = node.position;
  for (const parent of parentsOf(node, nodes)) {
    x += parent.position.x;
    y += parent.position.y;
  }
  return { x, y };
}

export function isNodeDescendantOf(
  nodeId: string,
  ancestorId: string,
  nodes: readonly CanvasNode[],
): boolean {
  const node = nodesById(nodes).get(nodeId);
  return node !== undefined && parentsOf(node, nodes).some(parent => parent.id === ancestorId);
}

/** The size at which a node is shown. */
export function nodeDisplaySize(node: CanvasNode): Size {
  const hasPicture = !isGroup(node) && Boolean(node.data.image || node.data.video);
  const fallback = hasPicture ? { width: 400, height: 500 } : { width: 300, height: 250 };
  return {
    width: node.measured?.width || node.style?.width || node.width || fallback.width,
    height: node.measured?.height || node.style?.height || node.height || fallback.height,
  };
}

export function nodeAbsoluteBox(node: CanvasNode, nodes: readonly CanvasNode[]): Box {
  const { x, y } = getNodeAbsolutePosition(node, nodes);
  const { width, height } = nodeDisplaySize(node);
  return { x, y, width, height };
}

/**
 * Orders members as one reads them. A member that begins above the middle of a line's first one belongs to that line.
 */
export function orderGroupMembers<Item extends Box>(members: readonly Item[]): Item[] {
  const lines: Item[][] = [];
  for (const member of members.toSorted((a, b) => a.y - b.y)) {
    const line = lines.at(-1);
    if (line?.[0] && member.y < line[0].y + line[0].height / 2) line.push(member);
    else lines.push([member]);
  }
  return lines.flatMap(line => line.sort((a, b) => a.x - b.x));
}

/** The node at an absolute position, inside the given parent or at the top level. */
export function placeAtAbsolutePosition(
  node: CanvasNode,
  position: Point,
  parentId: string | null,
  nodes: readonly CanvasNode[],
): CanvasNode {
  const parent = parentId ? nodes[placesOfGroups(nodes).get(parentId) ?? -1] : undefined;
  const origin = parent ? getNodeAbsolutePosition(parent, nodes) : { x: 0, y: 0 };
  const placed = { ...node, position: { x: position.x - origin.x, y: position.y - origin.y } };
  if ((node.parentId ?? null) === (parent?.id ?? null)) return placed;
  // A limit on where the node may be dragged belonged to the parent that it leaves.
  const { extent, ...free } = placed;
  return { ...free, parentId: parent?.id ?? null };
}

/** Puts every parent before its children and otherwise keeps the order. */
export function normalizeParentNodeOrder(nodes: CanvasNode[]): CanvasNode[] {
  const groups = placesOfGroups(nodes);
  if (nodes.every(({ parentId }, index) => !parentId || (groups.get(parentId) ?? -1) < index)) return nodes;
  const ordered: CanvasNode[] = [];
  const isPlaced = new Uint8Array(nodes.length);
  const place = (index: number) => {
    if (!isPlaced[index]) ordered.push(nodes[index] as CanvasNode);
    isPlaced[index] = 1;
  };
  for (const [index, node] of nodes.entries()) {
    for (const { id } of parentsOf(node, nodes).reverse()) place(groups.get(id) as number);
    place(index);
  }
  return keepList(nodes, ordered);
}

/** The nodes that are left of these. Members of a group that is gone stay where they are seen, in the nearest one around. */
export function releaseMembers(rest: CanvasNode[], nodes: CanvasNode[]): CanvasNode[] {
  const left = nodesById(rest);
  return mapList(rest, node => {
    if (!node.parentId || left.has(node.parentId)) return node;
    const home = parentsOf(node, nodes).find(({ id }) => left.has(id));
    return placeAtAbsolutePosition(node, getNodeAbsolutePosition(node, nodes), home?.id ?? null, nodes);
  });
}

/** The box around the nodes as their positions stand, so the caller gives absolute ones. */
export function calculateNodesBounds(nodes: readonly CanvasNode[]): Box {
  const boxes = nodes.map(node => ({ ...node.position, ...nodeDisplaySize(node) }));
  return boxAround(boxes) ?? { x: 0, y: 0, width: 0, height: 0 };
}

export function isNodeCenterInsideGroupAbsolute(
  node: CanvasNode,
  group: CanvasNode,
  nodes: readonly CanvasNode[],
  margin = 0,
): boolean {
  return holdsPoint(nodeAbsoluteBox(group, nodes), centreOf(nodeAbsoluteBox(node, nodes)), margin);
}

/** The smallest group that a node lies in; of two equally small ones the later in the list. */
export function findContainingGroup(
  node: CanvasNode,
  groups: readonly CanvasNode[],
  nodes: readonly CanvasNode[],
): CanvasNode | null {
  let smallest: CanvasNode | null = null;
  let smallestArea = Infinity;
  for (const group of groups) {
    if (group.id === node.id || isNodeDescendantOf(group.id, node.id, nodes)) continue;
    if (!isNodeCenterInsideGroupAbsolute(node, group, nodes, groupMargin)) continue;
    const { width, height } = nodeDisplaySize(group);
    if (width * height > smallestArea) continue;
    smallest = group;
    smallestArea = width * height;
  }
  return smallest;
}
