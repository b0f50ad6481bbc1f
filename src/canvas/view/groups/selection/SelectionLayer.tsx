/*
 * Decides which tools surround the selection. Several nodes get the general toolbar, a single
 * group gets its own, and a single ordinary node gets none.
 */
import { useOpenDocument } from '@/canvas/model/hooks';
import { useCanvasInteractionFlags } from '../../flow/gestures/interactionFlags';
import { focusEditorStore } from '../../modes/focusEditor';
import { referencePickStore } from '../../modes/referencePick';
import { ToolboxSaveModal } from '../../toolbox/dialogs/ToolboxSaveModal';
import { findGroup } from '../groupActions';
import { GroupRunDialogHost } from '../toolbar/GroupRunDialog';
import { GroupToolbar } from '../toolbar/GroupToolbar';
import { SelectionPlus } from './SelectionPlus';
import { SelectionToolbar } from './SelectionToolbar';

/** The frame and the bars around several selected nodes or a selected group, and the dialogs that they open. */
export function SelectionLayer() {
  // The dialogs stand beside the tools, not inside them, so they stay mounted when the tools
  // disappear.
  return (
    <>
      <SelectionTools />
      <GroupRunDialogHost />
      <ToolboxSaveModal />
    </>
  );
}

function SelectionTools() {
  // Two ids are enough to tell none, one and several apart.
  const [firstId = '', secondId] = useOpenDocument('selectedNodeIds');
  const isHandBusy = useCanvasInteractionFlags(({ nodeDrag, selDrag }) => nodeDrag || selDrag);
  const isPicking = referencePickStore(state => state.active);
  const isCropping = focusEditorStore(state => state.active);
  // Tools give way while nodes are dragged, a reference is picked or the focus editor is active.
  // The key below remounts the group toolbar for another group, so no state carries over.
  if (isHandBusy || isPicking || isCropping || !(secondId || findGroup(firstId))) return null;
  return (
    <>
      {secondId ? <SelectionToolbar /> : <GroupToolbar key={firstId} groupId={firstId} />}
      <SelectionPlus />
    </>
  );
}
