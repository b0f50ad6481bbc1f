import { normalizeParentNodeOrder } from '../geometry';
import { mapList } from '../lists';
import { withData } from '../nodeData';
import { isEqual } from '../plainValues';
import type { CanvasNode } from '../records';
import type { FoldMarks, NodePlace, PositionsEntry } from './entries';

const places = new WeakMap<CanvasNode, NodePlace>();

function foldMarksOf({ data }: CanvasNode): FoldMarks | undefined {
  const { foldedInto, foldStack, foldGroup, foldGroupOf } = data as FoldMarks;
  return foldedInto || foldStack || foldGroup || foldGroupOf
    ? { foldedInto, foldStack, foldGroup, foldGroupOf }
    : undefined;
}

/** Where a node stands. Nodes that didn't change share this between entries. */
function placeOf(node: CanvasNode): NodePlace {
  let place = places.get(node);
  if (!place) {
    const { id, position, parentId, extent } = node;
    const fold = foldMarksOf(node);
    place = { id, position, parentId, extent, ...(fold && { fold }) };
    places.set(node, place);
  }
  return place;
}

export function createPositionsEntry(nodes: readonly CanvasNode[]): PositionsEntry {
  return { kind: 'positions', nodes: nodes.map(placeOf), connections: [] };
}

const noFold: FoldMarks = {
  foldedInto: undefined,
  foldStack: undefined,
  foldGroup: undefined,
  foldGroupOf: undefined,
};

function putBack(node: CanvasNode, place: NodePlace): CanvasNode {
  const current = placeOf(node);
  if (current === place || isEqual(current, place)) return node;
  const { position, parentId, extent, fold } = place;
  const placed: CanvasNode = { ...node, position, parentId, extent, dragging: false };
  if (isEqual(current.fold, fold)) return placed;
  return {
    ...withData(placed, { ...noFold, ...fold }),
    hidden: Boolean(fold?.foldedInto || fold?.foldGroupOf),
  };
}

/** Puts nodes back to where they stood. Nodes that came later stay where they are. */
export function applyPositionsEntry(nodes: CanvasNode[], entry: PositionsEntry): CanvasNode[] {
  const byId = new Map(entry.nodes.map(place => [place.id, place]));
  let hasOtherParents = false;
  const placed = mapList(nodes, node => {
    const place = byId.get(node.id);
    if (!place) return node;
    if ((place.parentId ?? null) !== (node.parentId ?? null)) hasOtherParents = true;
    return putBack(node, place);
  });
  return hasOtherParents ? normalizeParentNodeOrder(placed) : placed;
}
