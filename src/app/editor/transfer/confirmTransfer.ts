/*
 * Moves or copies picked nodes from the open canvas to another project. A move is confirmed first;
 * then the target is written, a move deletes the nodes here, the caller is told, and the user may
 * jump to the result. A failed transfer ends in an error toast before the canvas is touched.
 */
import { onDeleteNodes } from '@/canvas/model/commands/deleteNodes';
import { pendingFocusQueue } from '@/canvas/model/commands/nodeFocus';
import { selectNodes } from '@/canvas/model/commands/selectNodes';
import { expandWithGroupMembers } from '@/canvas/model/copies/clipboard';
import { openDocument } from '@/canvas/model/openDocument';
import { errorMessage } from '@/common/errors';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { projectActions } from '@/projects/services';
import { transferNodesToProject } from '@/projects/transfer/transferNodes';
import type { ProjectListEntry } from '@/storage/projects/records';
import { saveChanges } from '../../leaving/saveBeforeLeaving';

export interface PickedNodes {
  mode: 'move' | 'copy';
  nodeIds: readonly string[];
}

export const transferVerbs = { move: '移动', copy: '复制' };

/**
 * The ids are queued before the project opens, so they are already waiting when its canvas comes
 * up. If opening fails, consuming the queue keeps them from being applied to some later canvas.
 */
async function jumpTo(projectId: string, nodeIds: string[]) {
  if (!(await saveChanges())) return toast.error('保存当前项目失败，已取消跳转');
  pendingFocusQueue.set(nodeIds);
  if (await projectActions.handleOpenProject(projectId)) selectNodes(nodeIds);
  else pendingFocusQueue.consume();
}

/** The canvas changes only once the target has been saved; `onTransferred` tells when that is. */
export async function confirmTransfer(
  { mode, nodeIds }: PickedNodes,
  target: Pick<ProjectListEntry, 'id' | 'name'>,
  onTransferred: () => void,
): Promise<void> {
  // Read before the first await, because another project may be open once a dialog or the transfer
  // is over.
  const originId = currentProject()?.id;
  const name = target.name || '目标项目';
  // Picked groups bring their members along, so the count in the question can be higher than the
  // number of nodes picked.
  const { ids } = expandWithGroupMembers(nodeIds, openDocument.nodes);
  if (mode === 'move') {
    const message = `将 ${ids.length} 个节点移动到「${name}」?源项目里的这些节点会被删除。`;
    if (!(await confirmDialog({ title: '移动到项目', message, confirmLabel: '移动', danger: true }))) return;
  }

  // A thrown error takes the same shape as a refused transfer, so the one check below covers both.
  const result = await transferNodesToProject({
    sourceNodes: openDocument.nodes,
    sourceConnections: openDocument.connections,
    selectedNodeIds: ids,
    targetProjectId: target.id,
  }).catch(error => ({ ok: false as const, error: errorMessage(error, '操作失败') }));
  if (!result.ok) return toast.error(result.error);
  // The deletion acts on the open document, so it is skipped once the user has left the project
  // the nodes came from.
  if (mode === 'move' && !leftOriginProject(originId)) onDeleteNodes(ids);
  onTransferred();

  const verb = transferVerbs[mode];
  const done = `已${verb} ${result.addedNodeIds.length} 个节点到「${name}」`;
  const wantsToSee = await confirmDialog({
    title: `${verb}成功`,
    message: `${done}，是否跳转过去查看?`,
    confirmLabel: '跳转过去',
    cancelLabel: '留在当前',
    danger: false,
  });
  if (wantsToSee) await jumpTo(target.id, result.addedNodeIds);
  else toast.success(done);
}
