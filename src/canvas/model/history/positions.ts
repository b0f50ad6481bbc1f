import { normalizeParentNodeOrder } from '../geometry';
import { mapList } from '../lists';
import { withData } from '../nodeData';
import { clearedFields } from '../nodeFields';
import { isEqual } from '../plainValues';
import type { CanvasNode } from '../records';
import type { FoldMarks, NodePlace, PositionsEntry } from './entries';
import { ownWritesNow, withOwnMoves } from './ownWrites';

function foldMarksOf({ data }: CanvasNode): FoldMarks | undefined {
  const { foldedInto, foldStack, foldGroup, foldGroupOf } = data as FoldMarks;
  return foldedInto || foldStack || foldGroup || foldGroupOf
    ? { foldedInto, foldStack, foldGroup, foldGroupOf }
    : undefined;
}

function placeOf(node: CanvasNode): NodePlace {
  const { id, position, parentId, extent } = node;
  const fold = foldMarksOf(node);
  return { id, position, parentId, extent, ...(fold && { fold }) };
}

function isAtPlace(node: CanvasNode, place: NodePlace): boolean {
  return (
    place.id === node.id &&
    (place.position === node.position || isEqual(place.position, node.position)) &&
    (place.parentId ?? null) === (node.parentId ?? null) &&
    place.extent === node.extent &&
    isEqual(place.fold, foldMarksOf(node))
  );
}

/** Notes where every node stands. Unmoved nodes share their record with the earlier entry: long histories must fit. */
export function createPositionsEntry(nodes: readonly CanvasNode[], earlier?: PositionsEntry): PositionsEntry {
  const places = nodes.map((node, index) => {
    const place = earlier?.nodes[index] && withOwnMoves(earlier.nodes[index], earlier.stoodAt);
    return place && isAtPlace(node, place) ? place : placeOf(node);
  });
  return { kind: 'positions', nodes: places, stoodAt: ownWritesNow(), connections: [] };
}

const noFold = clearedFields('fold');

function putBack(node: CanvasNode, place: NodePlace): CanvasNode {
  if (isAtPlace(node, place)) return node;
  const { position, parentId, extent, fold } = place;
  const placed: CanvasNode = { ...node, position, parentId, extent, dragging: false };
  if (isEqual(foldMarksOf(node), fold)) return placed;
  return {
    ...withData(placed, { ...noFold, ...fold }),
    hidden: Boolean(fold?.foldedInto || fold?.foldGroupOf),
  };
}

/** The node, standing and folded as this version of it. */
export const atPlaceOf = (node: CanvasNode, version: CanvasNode) => putBack(node, placeOf(version));

/** Puts nodes back to where they stood. Nodes that came later stay where they are. */
export function applyPositionsEntry(nodes: CanvasNode[], entry: PositionsEntry): CanvasNode[] {
  let byId: Map<string, NodePlace> | undefined;
  let hasOtherParents = false;
  const placed = mapList(nodes, (node, index) => {
    let place = entry.nodes[index];
    if (place?.id !== node.id) {
      byId ??= new Map(entry.nodes.map(other => [other.id, other]));
      place = byId.get(node.id);
    }
    if (!place) return node;
    if ((place.parentId ?? null) !== (node.parentId ?? null)) hasOtherParents = true;
    return putBack(node, withOwnMoves(place, entry.stoodAt));
  });
  return hasOtherParents ? normalizeParentNodeOrder(placed) : placed;
}
