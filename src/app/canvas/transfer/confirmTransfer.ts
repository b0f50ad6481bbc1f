/*
 * Carries nodes into another project and then offers to go there. A move is confirmed first; then
 * the target is written, and only after that succeeds are the nodes deleted here. Orders and late
 * results are led to the new ids, and a subscription keeps the orders in step with undo and redo
 * while the origin project is open. A failed transfer ends with a toast and leaves the canvas as
 * it was.
 */
import { onDeleteNodes } from '@/canvas/model/commands/deleteNodes';
import { pendingFocusQueue } from '@/canvas/model/commands/nodeFocus';
import { selectNodes } from '@/canvas/model/commands/selectNodes';
import { expandWithGroupMembers } from '@/canvas/model/copies/clipboard';
import { describeLeftBehind } from '@/canvas/model/copies/leftBehind';
import type { IdMap } from '@/canvas/model/copies/remapReferences';
import { type NodeIndex, nodesById } from '@/canvas/model/nodeIndex';
import { openDocument } from '@/canvas/model/openDocument';
import type { CanvasNodeData } from '@/canvas/model/records';
import { withRetouchDrafts } from '@/canvas/model/retouchDrafts';
import { errorMessage } from '@/common/errors';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { orderBook } from '@/orders/services';
import { leaveWorkbenches } from '@/projects/leaving/leaveGuards';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { nodeWork, projectActions } from '@/projects/services';
import { transferNodesToProject } from '@/projects/transfer/transferNodes';
import { nodeWrites } from '@/projects/work/nodeWrites';
import type { ProjectListEntry } from '@/storage/projects/records';
import { saveChanges } from '../../leaving/saveBeforeLeaving';

export interface PickedNodes {
  mode: 'move' | 'copy';
  nodeIds: readonly string[];
}

export const transferVerbs = { move: '移动', copy: '复制' } as const;

async function jumpTo(projectId: string, nodeIds: string[]) {
  if (!(await leaveWorkbenches())) return;
  if (!(await saveChanges())) return toast.error('保存当前项目失败，已取消跳转');
  // The focus is queued before opening, so that it is there when the project loads. If opening
  // fails it is taken out again, or it would wait for some later project.
  pendingFocusQueue.set(nodeIds);
  if (await projectActions.handleOpenProject(projectId)) selectNodes(nodeIds);
  else pendingFocusQueue.consume();
}

/** Leads orders for moved nodes, and results that have come since they were taken, to the nodes' new project. */
async function leadToProject(taken: NodeIndex, ids: IdMap, from: string, to: string) {
  // Both moves are started at once and awaited together at the end.
  const following = [nodeWork.moveNodes(ids, from, to), orderBook.moveNodes(ids, from, to)];
  for (const [id, nodeId] of ids) {
    const before = taken.get(id)?.data;
    const now = openDocument.node(id)?.data as CanvasNodeData;
    // Compares by reference: a node whose data object is still the one that was sent has no news.
    if (!before || !now || before === now) continue;
    // Keys of both sides count, so a field that has gone is cleared in the target too: {a: 1, b:
    // 2} turned into {a: 1, c: 3} gives the patch {b: undefined, c: 3}.
    const fields = Object.keys({ ...before, ...now }).filter(field => before[field] !== now[field]);
    const patch = Object.fromEntries(fields.map(field => [field, now[field]]));
    const news = { patch, startedAt: now.loadingStartedAt ?? 0, held: {} };
    following.push(nodeWork.landOutcome(nodeWrites, { projectId: to, nodeId }, news));
  }
  await Promise.all(following);
}

/** Undo brings moved nodes back, and redo takes them away. What was ordered goes along, or it would be paid for again. */
function followHistory(ids: IdMap, from: string, to: string, moved: Promise<unknown>) {
  // Only nodes that are really gone from the document are followed, so this has to run after the
  // deletion.
  const taken = [...ids].filter(([id]) => !openDocument.node(id));
  // Marks the nodes that are back at present. It makes each undo or redo count once, however often
  // the node ids change in between.
  const returned = new Set<string>();
  let following = moved;
  const stop = openDocument.subscribe('nodeIds', () => {
    if (leftOriginProject(from)) return stop();
    const back = taken.filter(([id]) => !returned.has(id) && openDocument.node(id));
    const away = taken.filter(([id]) => returned.has(id) && !openDocument.node(id));
    for (const [id] of back) returned.add(id);
    for (const [id] of away) returned.delete(id);
    async function follow() {
      // Each step waits for the one before, so a quick undo and redo can't overtake each other. A
      // failed step doesn't block the next.
      await following.catch(() => {});
      // The map is turned round for the way back: n → m from the move becomes m → n.
      if (back.length > 0)
        await orderBook.moveNodes(new Map(back.map(([id, there]) => [there, id])), to, from);
      if (away.length > 0) await orderBook.moveNodes(new Map(away), from, to);
    }
    // Node work looks first: it knows to which project an order under way belongs.
    if (back.length + away.length > 0)
      setTimeout(() => {
        following = follow();
      });
  });
}

/** The canvas changes only once the target has been saved; `onTransferred` tells when that is. */
export async function confirmTransfer(
  { mode, nodeIds }: PickedNodes,
  target: Pick<ProjectListEntry, 'id' | 'name'>,
  onTransferred: () => void,
): Promise<void> {
  const originId = currentProject()?.id;
  const name = target.name || '目标项目';
  const { ids } = expandWithGroupMembers(nodeIds, openDocument.nodes);
  if (mode === 'move') {
    const message = `将 ${ids.length} 个节点移动到「${name}」?源项目里的这些节点会被删除。`;
    if (!(await confirmDialog({ title: '移动到项目', message, confirmLabel: '移动', danger: true }))) return;
  }

  const isMove = mode === 'move';
  const { nodes, connections } = openDocument;
  // Described now, while the nodes and their connections are still in the document.
  const leftBehind = describeLeftBehind(ids, transferVerbs[mode]);
  // Retouch drafts travel with a move but are not in ids, so the counts shown to the user leave
  // them out.
  const selectedNodeIds = isMove ? withRetouchDrafts(ids, nodes) : ids;
  // A thrown error takes the same shape as a refused transfer, so one check handles both.
  const result = await transferNodesToProject({
    sourceNodes: nodes,
    sourceConnections: connections,
    selectedNodeIds,
    isMove,
    targetProjectId: target.id,
  }).catch(error => ({ ok: false as const, error: errorMessage(error, '操作失败') }));
  if (!result.ok) return toast.error(result.error);
  // Once the origin has been left, the open document is no longer the one the nodes came from, so
  // nothing is deleted in it.
  if (isMove && originId && !leftOriginProject(originId)) {
    // Runs up to its first await before the next line, and so still finds the nodes that are about
    // to be deleted. It compares them with the snapshot taken before the transfer.
    const moved = leadToProject(nodesById(nodes), result.idMap, originId, target.id);
    onDeleteNodes(ids);
    followHistory(result.idMap, originId, target.id, moved);
    await moved;
  }
  onTransferred();

  const verb = transferVerbs[mode];
  const done = `已${verb} ${ids.length} 个节点到「${name}」${leftBehind && `，${leftBehind}`}`;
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
