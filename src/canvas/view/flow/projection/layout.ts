import { boxAround, holdsPoint } from '@/canvas/model/boxes';
import { withCollapsedFoldHostSize } from '@/canvas/model/folds/deckCard';
import { type Box, nodeAbsoluteBox, parentsOf } from '@/canvas/model/geometry';
import { fieldsOf } from '@/canvas/model/nodeFields';
import { type CanvasConnection, type CanvasNode, isGroup, type Point } from '@/canvas/model/records';
import { remapFoldedConnections } from './remapFoldedConnections';

/** A node that is seen, and where. */
export interface Placed {
  id: string;
  /** Good for its frame only: what the node holds may have changed since. */
  node: CanvasNode;
  box: Box;
  /** The groups around it, the nearest first. */
  ancestorIds: readonly string[];
}

export interface Link {
  connection: CanvasConnection;
  source: Placed;
  target: Placed;
}

/** Where everything on the canvas stands. What nodes hold is no part of it, so a run's progress leaves it as it is. */
export interface Layout {
  /** From the lowest to the topmost: first the groups. */
  placed: Placed[];
  byId: ReadonlyMap<string, Placed>;
  links: Link[];
  /** The box around all nodes; nothing on an empty canvas. */
  bounds: Box | undefined;
}

const topLevel: readonly string[] = [];

/**
 * A group has its name at the top left. So where frames overlap, the one that begins further down lies above, and neither
 * covers the other's name.
 */
function stacked(placed: readonly Placed[]): Placed[] {
  const frames = placed.filter(({ node }) => isGroup(node));
  frames.sort((a, b) => a.box.y - b.box.y || a.box.x - b.box.x);
  return [...frames, ...placed.filter(({ node }) => !isGroup(node))];
}

export function createLayout(documentNodes: CanvasNode[], connections: CanvasConnection[]): Layout {
  const nodes = withCollapsedFoldHostSize(documentNodes);
  const placed: Placed[] = [];
  const byId = new Map<string, Placed>();
  for (const node of nodes) {
    if (node.hidden) continue;
    const ancestorIds = node.parentId ? parentsOf(node, nodes).map(({ id }) => id) : topLevel;
    const item = { id: node.id, node, box: nodeAbsoluteBox(node, nodes), ancestorIds };
    placed.push(item);
    byId.set(node.id, item);
  }
  const links = remapFoldedConnections(documentNodes, connections).map(connection => ({
    connection,
    source: byId.get(connection.source) as Placed,
    target: byId.get(connection.target) as Placed,
  }));
  return { placed: stacked(placed), byId, links, bounds: boxAround(placed.map(({ box }) => box)) };
}

const frameFields = [
  'id',
  'type',
  'position',
  'width',
  'height',
  'style',
  'parentId',
  'hidden',
  'selected',
  'zIndex',
  'dragHandle',
] as const;
const foldFields = fieldsOf('fold');

/** A node without a size of its own is larger once it has a picture. */
const hasPicture = ({ data }: CanvasNode) => Boolean(data.image || data.video);

function hasSameFrame(a: CanvasNode, b: CanvasNode): boolean {
  return (
    frameFields.every(field => a[field] === b[field]) &&
    foldFields.every(field => a.data[field] === b.data[field]) &&
    hasPicture(a) === hasPicture(b)
  );
}

export function hasSameLayout(before: readonly CanvasNode[], after: readonly CanvasNode[]): boolean {
  return (
    before.length === after.length &&
    before.every((node, index) => node === after[index] || hasSameFrame(node, after[index] as CanvasNode))
  );
}

/** The topmost node at a point of the canvas; groups don't count. */
export function contentNodeAt({ placed }: Layout, point: Point): Placed | undefined {
  return placed.findLast(({ node, box }) => holdsPoint(box, point) && !isGroup(node));
}
