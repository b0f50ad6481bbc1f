/*
 * Translates between the document's records and the items of React Flow. Nodes and connections go
 * out through the two conversion functions; position and selection changes come back through the
 * two handlers, which write them to openDocument.
 */
import type { Edge, Node, OnEdgesChange, OnNodesChange } from '@xyflow/react';
import { applyPositionChangesFast, nodeDisplaySize } from '@/canvas/model/geometry';
import { mapList } from '@/canvas/model/lists';
import { openDocument } from '@/canvas/model/openDocument';
import type { CanvasConnection, CanvasNode } from '@/canvas/model/records';
import { selectExactly } from '@/canvas/model/selection';

/**
 * Keyed by the record object, not its id, so a changed node must be a new object to be converted
 * again. Weak keys let the entries of dropped records be collected.
 */
const shownNodes = new WeakMap<CanvasNode, Node>();

/** A node as the node-graph kit takes it. An unchanged node gives the same object, so the kit leaves it alone. */
export function toFlowNode(node: CanvasNode): Node {
  const known = shownNodes.get(node);
  if (known) return known;
  const { id, type, position, parentId, hidden, selected, dragging } = node;
  const size = nodeDisplaySize(node);
  const shown = {
    ...{ id, type, position, hidden, selected, dragging },
    ...size,
    measured: size,
    data: {},
    parentId: parentId ?? undefined,
  };
  shownNodes.set(node, shown);
  return shown;
}

export const toFlowEdge = ({ id, source, target, selected }: CanvasConnection): Edge => ({
  id,
  source,
  target,
  selected,
});

/** Takes over what the user moved or selected. */
export const applyNodeChanges: OnNodesChange = changes => {
  openDocument.setNodes(nodes => applyPositionChangesFast(changes.getByType('position'), nodes));

  const selections = changes.getByType('select');
  if (selections.length === 0) return;
  // Starts from the present selection because the changes name only what differs: with a and b
  // selected, deselecting a and selecting c leaves b and c.
  const selected = new Set(openDocument.selectedNodeIds);
  for (const change of selections) {
    if (change.selected) selected.add(change.id);
    else selected.delete(change.id);
  }
  const ids = [...selected];
  openDocument.change({ nodes: nodes => selectExactly(nodes, ids), selectedNodeIds: ids });
};

export const applyEdgeChanges: OnEdgesChange = changes => {
  const selected = new Map(changes.getByType('select').map(change => [change.id, change.selected]));
  openDocument.setConnections(connections =>
    mapList(connections, connection => {
      // A connection no change mentions keeps its flag, and one whose flag stays the same keeps
      // its object.
      const isSelected = selected.get(connection.id) ?? connection.selected;
      return isSelected === connection.selected ? connection : { ...connection, selected: isSelected };
    }),
  );
};
