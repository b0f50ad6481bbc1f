import { boxAround, centreOf, squaredDistance } from '@/canvas/model/boxes';
import { syncFoldGroupAnchors } from '@/canvas/model/folds/multiStack';
import { type Box, offsetBetween, shifted } from '@/canvas/model/geometry';
import { mapList } from '@/canvas/model/lists';
import { openDocument } from '@/canvas/model/openDocument';
import { undoRouter } from '@/canvas/model/openHistory';
import { isCanvasReadonly, peekCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNode, Point } from '@/canvas/model/records';
import { reparentDropped } from '@/canvas/model/reparent';
import { useControlFlags } from '../controls/controlFlags';
import { setGesture } from '../gestures/interactionFlags';
import { type DragFrame, projection } from '../projection/projection';
import { canvasViewport } from '../viewport/canvasViewport';
import { alignmentGuideStore } from './alignmentGuideStore';
import { applyGridSnap, applySnapGuides } from './snapping';

const snapPixels = 6;
const mostCandidates = 300;

interface Drag extends DragFrame {
  /** Around all that moves, where it started. */
  box: Box;
  candidates: Box[];
}

let drag: Drag | undefined;

/** Takes up a node, and the whole selection when it belongs to that. */
export function startNodeDrag(grabbedId: string): void {
  const { placed, byId } = projection.layout();
  const grabbed = byId.get(grabbedId);
  if (!grabbed || isCanvasReadonly()) return;
  const taken = new Set(grabbed.node.selected ? openDocument.selectedNodeIds : []).add(grabbedId);
  const isCarried = (ancestorIds: readonly string[]) => ancestorIds.some(id => taken.has(id));
  const moving = placed.filter(({ id, ancestorIds }) => taken.has(id) || isCarried(ancestorIds));
  const roots = moving.filter(({ ancestorIds }) => !isCarried(ancestorIds));
  const movingIds = new Set(moving.map(({ id }) => id));
  const box = boxAround(roots.map(root => root.box)) ?? grabbed.box;
  const centre = centreOf(box);
  const candidates = placed
    .filter(({ id }) => !movingIds.has(id))
    .map(other => ({ box: other.box, distance: squaredDistance(centreOf(other.box), centre) }))
    .sort((a, b) => a.distance - b.distance)
    .slice(0, mostCandidates)
    .map(other => other.box);
  drag = { rootIds: new Set(roots.map(({ id }) => id)), movingIds, offset: { x: 0, y: 0 }, box, candidates };
  projection.hold(grabbedId);
  setGesture('nodeDrag', true);
}

/** The pointer has taken one of the dragged nodes here; the others go the same way. */
export function dragNodeTo(nodeId: string, position: Point): void {
  const node = openDocument.node(nodeId);
  if (!drag || !node) return;
  const offset = offsetBetween(node.position, position);
  const moved = { ...drag.box, ...shifted(drag.box, offset) };
  const { shift, guides } = useControlFlags.getState().snapToGrid
    ? applyGridSnap(moved, drag.candidates)
    : applySnapGuides(moved, drag.candidates, snapPixels / canvasViewport.current().zoom);
  drag = { ...drag, offset: shifted(offset, shift) };
  alignmentGuideStore.set(guides);
  projection.applyFrame(drag);
}

/** The nodes after some were dropped this far from where they stood. */
export function dropNodes(nodes: CanvasNode[], ids: ReadonlySet<string>, offset: Point): CanvasNode[] {
  const moved = mapList(nodes, node =>
    ids.has(node.id) ? { ...node, position: shifted(node.position, offset) } : node,
  );
  return syncFoldGroupAnchors(reparentDropped(moved, ids));
}

/** Writes the drag into the document, as one undo step. */
export function endNodeDrag({ isCancelled = false } = {}): void {
  if (!drag) return;
  const { rootIds, offset } = drag;
  drag = undefined;
  alignmentGuideStore.set([]);
  // The drag's frame ends and the document changes before the next paint, so the nodes are never seen back at their
  // start.
  projection.applyFrame(undefined);
  if (!isCancelled && !peekCanvasReadonly() && (offset.x !== 0 || offset.y !== 0)) {
    undoRouter.recordCanvasPositionHistory();
    openDocument.setNodes(nodes => dropNodes(nodes, rootIds, offset));
  }
  setGesture('nodeDrag', false);
}
