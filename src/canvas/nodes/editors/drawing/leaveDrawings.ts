import { openDocument } from '@/canvas/model/openDocument';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { closeImageEditors, imageEditStore } from '../editState';

const openNodes = () => Object.keys(imageEditStore.getState());

/** Whether there are marks that only these editors hold, or all. */
export const holdsDrawings = (nodeIds = openNodes()): boolean =>
  nodeIds.some(id => {
    const edit = openDocument.node(id) && imageEditStore.getState()[id];
    return edit !== undefined && (edit.annotations.length > 0 || Boolean(edit.textEntry?.value.trim()));
  });

/** Closes the editors of these nodes, or all. Before marks are lost the user is asked; false when they stay. */
export async function leaveDrawings(nodeIds = openNodes()): Promise<boolean> {
  const mayClose =
    !holdsDrawings(nodeIds) ||
    (await confirmDialog({
      title: '画好的内容还没有保存',
      message: '现在离开会丢失它们。',
      confirmLabel: '放弃',
      cancelLabel: '继续编辑',
    }));
  if (mayClose) closeImageEditors(nodeIds);
  return mayClose;
}
