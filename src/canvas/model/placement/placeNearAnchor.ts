import { withCollapsedFoldHostSize } from '../folds/deckCard';
import { isValidFoldDeck, isValidFoldMember } from '../folds/foldLinks';
import { type Box, nodeAbsoluteBox, parentsOf } from '../geometry';
import { nodesById } from '../nodeIndex';
import type { CanvasNode, Size } from '../records';
import { findFreePlacement, type Placement, type VisibleArea } from './findFreePlacement';

export interface PlacementRequest {
  nodes: CanvasNode[];
  anchorId?: string | null;
  /** The size of what is to be placed. */
  block: Size;
  gap?: number;
  anchorGap?: number;
  /** Left out: what the canvas shows now. Null: no matter what is visible. */
  viewport?: VisibleArea | null;
}

let readVisibleArea = (): VisibleArea | null => null;

/** The canvas view tells which part of the canvas is on screen. Answers how to end that. */
export function provideVisibleArea(read: () => VisibleArea | null): () => void {
  readVisibleArea = read;
  return () => {
    if (readVisibleArea === read) readVisibleArea = () => null;
  };
}

/** Whether all of a box is on screen. */
export function isInView({ x, y, width, height }: Box): boolean {
  const view = readVisibleArea();
  if (!view) return false;
  const [right, bottom] = [view.left + view.width, view.top + view.height];
  return x >= view.left && y >= view.top && x + width <= right && y + height <= bottom;
}

/** The node that the user sees in an anchor's place: its fold stack, or the multi-stack that holds it. */
function visibleAnchor(nodes: readonly CanvasNode[], anchorId: string): CanvasNode | undefined {
  const byId = nodesById(nodes);
  let anchor = byId.get(anchorId);
  for (let step = 0; step < 2 && anchor?.hidden; step++) {
    const { foldedInto, foldGroupOf } = anchor.data;
    if (foldedInto ? !isValidFoldMember(anchor, byId) : !isValidFoldDeck(anchor, byId)) break;
    anchor = byId.get((foldedInto ?? foldGroupOf) as string);
  }
  return anchor;
}

/** A free place for new nodes next to an anchor, or in view without one. */
export function placeNearAnchor(request: PlacementRequest): Placement {
  const nodes = withCollapsedFoldHostSize(request.nodes);
  const anchor = request.anchorId ? visibleAnchor(nodes, request.anchorId) : undefined;
  // The groups around the anchor are no obstacle: what belongs to it may stand beside it.
  const around = new Set(anchor && parentsOf(anchor, nodes));
  const { block, gap, anchorGap, viewport = readVisibleArea() } = request;
  return findFreePlacement({
    anchor: anchor ? nodeAbsoluteBox(anchor, nodes) : null,
    block,
    occupied: nodes
      .filter(node => !node.hidden && !around.has(node))
      .map(node => nodeAbsoluteBox(node, nodes)),
    gap,
    anchorGap,
    viewport,
  });
}
