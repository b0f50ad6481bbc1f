import { type Box, nodeAbsoluteBox } from '@/canvas/model/geometry';
import { noteOwnMoves } from '@/canvas/model/history/ownWrites';
import { mapList } from '@/canvas/model/lists';
import { openDocument } from '@/canvas/model/openDocument';
import { moveClear } from '@/canvas/model/placement/moveClear';
import { revealRect } from '@/canvas/model/placement/placeInView';
import { isInView } from '@/canvas/model/placement/placeNearAnchor';
import type { Size } from '@/canvas/model/records';
import { withSize } from '@/projects/nodePatches';
import { useCanvasInteractionFlags } from '../flow/gestures/interactionFlags';
import { isHandOnCanvas } from '../flow/viewport/canvasViewport';
import { makeRoom } from '../groups/makeRoom';

interface Arrival {
  /** The user waits for it: the view follows it past its edge. */
  isAwaited?: boolean;
  /** A grid of pictures unfolds over its neighbours, until it is folded again. */
  isGrid?: boolean;
}

function placeOf(id: string): Box | undefined {
  const node = openDocument.node(id);
  return node && nodeAbsoluteBox(node, openDocument.nodes);
}

/** Waits until the user has let go of dragged nodes: no node changes its shape or makes way before. */
function afterDrag(run: () => void): void {
  const stop = useCanvasInteractionFlags.subscribe(({ nodeDrag }) => {
    if (nodeDrag) return;
    stop();
    run();
  });
}

/**
 * Gives a node the size of its medium, of the result that it waits for, or of its grid of pictures. In a group its
 * neighbours make way in order; elsewhere the node itself keeps clear of them. That is no undo step.
 */
export function takeShape(id: string, size: Size, { isAwaited = false, isGrid = false }: Arrival = {}): void {
  if (useCanvasInteractionFlags.getState().nodeDrag) {
    afterDrag(() => takeShape(id, size, { isAwaited, isGrid }));
    return;
  }
  const before = placeOf(id);
  if (!before) return;
  const hasGrown = size.width > before.width || size.height > before.height;
  // A result comes unasked: the canvas must not move under the user's hand, nor to a node that he has left. A menu that
  // closes leaves his hand unseen until it moves, so what he has selected counts, too.
  const isElsewhere = isHandOnCanvas() || openDocument.selectedNodeIds.some(selected => selected !== id);
  const isWatched = isAwaited && isInView(before) && !isElsewhere;

  const { nodes } = openDocument;
  const sized = mapList(nodes, node => (node.id === id ? withSize(node, size) : node));
  const keepClear = openDocument.node(id)?.parentId ? makeRoom : moveClear;
  const settled = hasGrown && !isGrid ? keepClear(sized, id, before) : sized;
  openDocument.setNodes(settled);
  noteOwnMoves(nodes, settled);
  const grown = placeOf(id);
  if (grown && hasGrown && (isWatched || isGrid)) revealRect(grown);
}
