import { type Edge, type Node, Position } from '@xyflow/react';
import { shifted } from '@/canvas/model/geometry';
import { type CanvasConnection, isGroup, type Point } from '@/canvas/model/records';
import type { Link, Placed } from './layout';

/** How a connection stands to the selection. A "lit" one touches it, and so few do that each may carry a light. */
export type EdgeEmphasis = 'none' | 'linked' | 'lit';

export type FlowEdge = Edge<{ emphasis: EdgeEmphasis; animated: boolean }, 'custom'>;

/** Nodes read what they hold from the document, so the kit never hears of it. */
const noData = {};

/** The kit raises a selected node by this z-index, and the connections of one in a group with it. */
const raise = 1000;

/** The kit lays a group above the one that it is in, and so on: cards lie above them all, also those of other groups. */
const aboveFrames = 10;

/**
 * A node as the node-graph kit takes it; the earlier object when that still tells the truth. `dragged` is how far it is
 * dragged, when it is.
 */
export function toFlowNode({ id, node, box, ancestorIds }: Placed, dragged?: Point, earlier?: Node): Node {
  const { width, height } = box;
  const { type, dragHandle, zIndex = isGroup(node) ? 0 : 1 } = node;
  const position = dragged ? shifted(node.position, dragged) : node.position;
  const frame = { type, position, width, height, parentId: ancestorIds[0], selected: Boolean(node.selected) };
  // A selected group is only raised while it is dragged, or it would cover the cards in its frame that don't belong to it.
  const above = isGroup(node) ? (node.selected && !dragged ? -raise : 0) : aboveFrames;
  const fields = { ...frame, zIndex: zIndex + above, dragHandle };
  const keys = Object.keys(fields) as (keyof typeof fields)[];
  if (earlier && keys.every(key => earlier[key] === fields[key])) return earlier;

  // With a node's size and handles given, the kit needn't mount the node to measure it.
  const handle = { y: height / 2, width: 0, height: 0 };
  return {
    id,
    ...fields,
    data: noData,
    measured: { width, height },
    handles: [
      { ...handle, type: 'target', position: Position.Left, x: 0 },
      { ...handle, type: 'source', position: Position.Right, x: width },
    ],
  };
}

const flowEdges = new WeakMap<CanvasConnection, FlowEdge>();

const isRaisedInGroup = ({ node }: Placed) => node.selected && node.parentId && !isGroup(node);

export function toFlowEdge({ connection, ...ends }: Link, emphasis: EdgeEmphasis): FlowEdge {
  const { id, source, target, selected, animated = false } = connection;
  // Connections lie under the nodes, but for a selected one, so that its scissors can be reached.
  const isRaised = isRaisedInGroup(ends.source) || isRaisedInGroup(ends.target);
  const zIndex = (selected ? raise : 0) - (isRaised ? raise : 0);
  const earlier = flowEdges.get(connection);
  if (earlier?.data?.emphasis === emphasis && earlier.zIndex === zIndex) return earlier;
  const edge: FlowEdge = {
    id,
    source,
    target,
    selected,
    zIndex,
    type: 'custom',
    data: { emphasis, animated },
  };
  flowEdges.set(connection, edge);
  return edge;
}
