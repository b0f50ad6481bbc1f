import { encloses } from '../boxes';
import { withCollapsedFoldHostSize } from '../folds/deckCard';
import { standInFor } from '../folds/foldLinks';
import { type Box, nodeAbsoluteBox, parentsOf } from '../geometry';
import { nodesById } from '../nodeIndex';
import { openDocument } from '../openDocument';
import type { CanvasNode, Point, Size } from '../records';
import { overlaps } from './boxSearch';
import { defaultGap, findFreePlacement, nameHeight, type Placement } from './findFreePlacement';

export interface PlacementRequest {
  /** The nodes to keep clear of; those of the open document when left out. */
  nodes?: CanvasNode[];
  anchorId?: string | null;
  /** The size of what is to be placed. */
  block: Size;
  gap?: number;
  anchorGap?: number;
}

/** The parts of the canvas that the user sees, and those that cards hide. */
interface ShownCanvas {
  /** The part that nothing covers. */
  clear: Box | null;
  /** The parts under cards. Cards move with the canvas, so a node placed there would never be seen. */
  covered: readonly Box[];
}

const nothingShown = (): ShownCanvas => ({ clear: null, covered: [] });
let readShownCanvas = nothingShown;

/** The canvas view tells what the user sees. Answers how to end that. */
export function provideShownCanvas(read: () => ShownCanvas): () => void {
  readShownCanvas = read;
  return () => {
    if (readShownCanvas === read) readShownCanvas = nothingShown;
  };
}

/** Whether all of a box is on screen, with nothing over it. */
export function isInView(box: Box): boolean {
  const { clear } = readShownCanvas();
  return clear !== null && encloses(clear, box);
}

/** Whether any part of a box is on screen. The canvas needn't move then, or the user's next click would miss. */
export function isNoticed(box: Box): boolean {
  const { clear } = readShownCanvas();
  return clear !== null && overlaps(clear, box);
}

/**
 * A free place for new nodes: next to an anchor, or in view without one. Work reads from left to right, so what is made
 * from an anchor goes to its right even where that is out of view, and the view follows.
 */
export function placeNearAnchor(request: PlacementRequest): Placement {
  const nodes = withCollapsedFoldHostSize(request.nodes ?? openDocument.nodes);
  const byId = nodesById(nodes);
  const anchor = byId.get(standInFor(request.anchorId ?? '', byId));
  const { block, gap = defaultGap, anchorGap } = request;
  const { clear, covered } = readShownCanvas();
  // A card hangs close under its node, and has no name. What stands beside that node needs no more room from it.
  const cards = covered.map(({ x, y, width, height }) => ({
    x: x + gap,
    y: y + gap + nameHeight,
    width: width - 2 * gap,
    height: height - 2 * gap - nameHeight,
  }));
  const anchorBox = anchor ? nodeAbsoluteBox(anchor, nodes) : null;
  const boxOf = (node: CanvasNode) => nodeAbsoluteBox(node, nodes);
  const shown = nodes.filter(node => !node.hidden);

  /** What belongs to the anchor may stand beside it in its groups, but not half in one. */
  function placeWithin(groups: readonly CanvasNode[]): Point {
    const { position } = findFreePlacement({
      anchor: anchorBox,
      block,
      occupied: [...shown.filter(node => !groups.includes(node)).map(boxOf), ...cards],
      gap,
      anchorGap,
      viewport: anchorBox || !clear ? null : { ...clear, left: clear.x, top: clear.y },
    });
    const place = { ...block, ...position };
    const whole = groups.filter(group => !overlaps(boxOf(group), place) || encloses(boxOf(group), place));
    return whole.length === groups.length ? position : placeWithin(whole);
  }

  const position = placeWithin(anchor ? parentsOf(anchor, nodes) : []);
  // Results also come unasked: who has gone elsewhere since stays there.
  return { position, reveal: !anchorBox || (clear !== null && overlaps(anchorBox, clear)) };
}
