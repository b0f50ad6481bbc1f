import { openDocument } from '@/canvas/model/openDocument';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { closeImageEditors, imageEditStore } from '../editState';

/** Closes the editors of these nodes, or all. Before marks are lost the user is asked; false when they stay. */
export async function leaveDrawings(nodeIds = Object.keys(imageEditStore.getState())): Promise<boolean> {
  const edits = nodeIds.flatMap(id => (openDocument.node(id) && imageEditStore.getState()[id]) ?? []);
  const isUnsaved = edits.some(
    ({ annotations, textEntry }) => annotations.length > 0 || textEntry?.value.trim(),
  );
  const mayClose =
    !isUnsaved ||
    (await confirmDialog({
      title: '画好的内容还没有保存',
      message: '现在离开会丢失它们。',
      confirmLabel: '放弃',
      cancelLabel: '继续编辑',
    }));
  if (mayClose) closeImageEditors(nodeIds);
  return mayClose;
}
