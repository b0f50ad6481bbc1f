import {
  clearSelection,
  deselectNode,
  selectConnection,
  selectNodes,
} from '@/canvas/model/commands/selectNodes';
import { openDocument } from '@/canvas/model/openDocument';
import { isGroup } from '@/canvas/model/records';
import { sendWindowEvent } from '@/common/windowEvents';
import { focusEditorStore } from '../../modes/focusEditor';
import { closeImageGrids } from '../../modes/imageGrids';
import { referencePickStore } from '../../modes/referencePick';
import { viewNeighbours } from '../../neighbours';
import { hasGenerationCard, hasMedia } from './nodeTraits';

type Modifiers = Pick<MouseEvent, 'ctrlKey' | 'metaKey'>;

export const isAdditive = ({ ctrlKey, metaKey }: Modifiers) => ctrlKey || metaKey;

const controls = 'input, textarea, select, button, a[href], [contenteditable]:not([contenteditable=false])';

/** A click on a field or a button belongs to that. */
export function isCanvasFocusTarget(canvas: Element, target: EventTarget | null): boolean {
  return target instanceof Element && canvas.contains(target) && !target.closest(controls);
}

/** The media that lose their selection stay at hand in the console. */
function backUpSelection(exceptId?: string) {
  const nodeIds = openDocument.selectedNodeIds.filter(
    id => id !== exceptId && hasMedia(openDocument.node(id)),
  );
  if (nodeIds.length > 0) sendWindowEvent('orvex_move_selection_to_backup', { nodeIds });
}

/** Selects the node that a search leads to: keys and tools would otherwise still mean nodes out of sight. */
export function selectFoundNode(nodeId: string): void {
  if (referencePickStore.getState().active || focusEditorStore.getState().active) return;
  backUpSelection(nodeId);
  selectNodes(openDocument.node(nodeId)?.hidden ? [] : [nodeId]);
}

const tellConsole = (additive: boolean) =>
  viewNeighbours.updateControlPanelVisibility(additive, openDocument.selectedNodeIds.length);

/** A node that is pressed joins the selection or replaces it. One that is selected already leaves it as it is. */
export function selectPressedNode(nodeId: string, additive: boolean): void {
  const node = openDocument.node(nodeId);
  if (!node || focusEditorStore.getState().active) return;
  if (node.selected) {
    selectConnection(null);
    return;
  }
  if (additive) selectNodes([...openDocument.selectedNodeIds, nodeId]);
  else if (hasMedia(node)) {
    backUpSelection();
    selectNodes([nodeId]);
  } else if (!hasGenerationCard(node)) selectNodes([nodeId]);
  tellConsole(additive);
}

/** A click on one of a node's controls selects the node and does no more. */
export function handleNodeClick(nodeId: string, { additive = false, isOnControl = false } = {}): void {
  const node = openDocument.node(nodeId);
  if (!node || focusEditorStore.getState().active) return;
  if (additive && node.selected && !isOnControl) deselectNode(nodeId);
  else selectPressedNode(nodeId, additive);
  if (isOnControl) return;

  viewNeighbours.updateControlPanelVisibility(additive, 1);
  if (hasMedia(node)) sendWindowEvent('orvex_record_recent_click', { nodeId });
  if (additive) return;
  if (hasGenerationCard(node)) sendWindowEvent('orvex_focus_generation_info', { nodeId });
  if (node.selected && (hasMedia(node) || isGroup(node)) && openDocument.selectedNodeIds.length > 1) {
    backUpSelection(nodeId);
    selectNodes([nodeId]);
  }
}

export function handlePaneClick(event: Modifiers): void {
  if (isAdditive(event) || referencePickStore.getState().active || focusEditorStore.getState().active) return;
  closeImageGrids();
  backUpSelection();
  clearSelection();
}
