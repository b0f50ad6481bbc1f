import { selectNodes } from '@/canvas/model/commands/selectNodes';
import type { Box } from '@/canvas/model/geometry';
import { openDocument } from '@/canvas/model/openDocument';
import { overlaps } from '@/canvas/model/placement/boxSearch';
import { isGroup } from '@/canvas/model/records';
import { focusEditorStore } from '../../modes/focusEditor';
import { viewNeighbours } from '../../neighbours';
import { encloses } from '../boxes';
import { setGesture } from '../gestures/interactionFlags';
import type { Placed } from '../projection/layout';
import { projection } from '../projection/projection';
import { canvasViewport } from '../viewport/canvasViewport';
import type { Kit } from '../viewport/connectKit';

/** A group must lie inside whole: a marquee drawn within it is meant for its members. */
function nodesInMarquee(placed: readonly Placed[], area: Box): string[] {
  return placed
    .filter(({ node, box }) => (isGroup(node) ? encloses(area, box) : overlaps(area, box)))
    .map(({ id }) => id);
}

/** Selects what the kit's marquee takes in, until it is let go. The kit itself knows only the nodes near the view. */
export function followMarquee(kit: Kit, additive: boolean): void {
  if (focusEditorStore.getState().active) return;
  const kept = additive ? openDocument.selectedNodeIds : [];
  setGesture('selDrag', true);
  const stop = kit.selectionStore.subscribe(({ userSelectionRect: rect }) => {
    if (!rect) {
      stop();
      setGesture('selDrag', false);
      canvasViewport.element()?.focus({ preventScroll: true });
      viewNeighbours.updateControlPanelVisibility(additive, openDocument.selectedNodeIds.length);
      return;
    }
    const { x, y, zoom } = canvasViewport.current();
    const area = {
      x: (rect.x - x) / zoom,
      y: (rect.y - y) / zoom,
      width: rect.width / zoom,
      height: rect.height / zoom,
    };
    selectNodes([...kept, ...nodesInMarquee(projection.layout().placed, area)]);
  });
}
