import { boxAround } from '@/canvas/model/boxes';
import { withCollapsedFoldHostSize } from '@/canvas/model/folds/deckCard';
import { leaveFoldGroup } from '@/canvas/model/folds/multiStack';
import { unfoldStack } from '@/canvas/model/folds/unfold';
import { type Box, nodeAbsoluteBox, shifted } from '@/canvas/model/geometry';
import { nodesById } from '@/canvas/model/nodeIndex';
import { overlaps } from '@/canvas/model/placement/boxSearch';
import { type CanvasNode, isGroup, type Point } from '@/canvas/model/records';
import { deckCardIds } from '../stacks/stackLists';

export interface UnfoldRect {
  id: string;
  rect: Box;
}

export const noOffset: Point = { x: 0, y: 0 };

/** The nodes with a deck unfolded this far from where it stands. Null without such a deck. */
export function unfoldAt(nodes: CanvasNode[], deckId: string, offset: Point): CanvasNode[] | null {
  const moved = leaveFoldGroup(nodes, deckId).map(node =>
    node.id === deckId ? { ...node, position: shifted(node.position, offset) } : node,
  );
  return unfoldStack(moved, deckId);
}

/** Where every card would land, the host first. It is read off the unfold itself, so the two can't differ. */
export function planUnfoldLayout(nodes: CanvasNode[], deckId: string, offset = noOffset): UnfoldRect[] {
  const unfolded = unfoldAt(nodes, deckId, offset);
  if (!unfolded) return [];
  const byId = nodesById(unfolded);
  return deckCardIds(nodes, deckId).map(id => ({
    id,
    rect: nodeAbsoluteBox(byId.get(id) as CanvasNode, unfolded),
  }));
}

/** Answers whether a plan, moved by an offset, keeps clear of all other nodes. The frame of a group is in nobody's way. */
export function createFreeTest(nodes: CanvasNode[], plan: readonly UnfoldRect[]): (offset: Point) => boolean {
  const ownIds = new Set(plan.map(({ id }) => id));
  // A deck that leaves a multi-stack may bring other decks into sight.
  const obstacles = withCollapsedFoldHostSize(leaveFoldGroup(nodes, plan[0]?.id ?? ''))
    .filter(node => !node.hidden && !isGroup(node) && !ownIds.has(node.id))
    .map(node => nodeAbsoluteBox(node, nodes));
  return offset => {
    const rects = plan.map(({ rect }) => ({ ...rect, ...shifted(rect, offset) }));
    const around = boxAround(rects);
    if (!around) return false;
    return !obstacles.some(box => overlaps(box, around) && rects.some(rect => overlaps(box, rect)));
  };
}
