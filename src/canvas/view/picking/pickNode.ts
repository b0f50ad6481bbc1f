import { connectEdge, disconnectEdge } from '@/canvas/model/commands/edges';
import { getNodeMedia } from '@/canvas/model/nodeMedia';
import { openDocument } from '@/canvas/model/openDocument';
import { createLog } from '@/common/log';
import { sendWindowEvent } from '@/common/windowEvents';
import { neighbours } from '@/generation/neighbours';
import { toast } from '@/kit/dialogs/toast';
import { exitReferencePick, referencePickStore } from '../modes/referencePick';
import { patchSliceGrid, readSliceGrid } from '../modes/sliceGridStore';
import type { PickCandidate } from './pickCandidates';

const log = createLog('ReferencePickLayer');

async function replaceSlice(targetNodeId: string, sliceItemId: string, replaceNodeId: string) {
  if (!(await neighbours.drawPictures([replaceNodeId]))) return;
  const replaceSrc = getNodeMedia(openDocument.node(replaceNodeId)?.data ?? {}).image;
  if (!replaceSrc) return toast.warning('该节点没有可用的图片');
  const { items } = readSliceGrid(targetNodeId);
  if (!items.some(({ id }) => id === sliceItemId)) return toast.warning('切片网格已被还原，本次替换未生效');
  patchSliceGrid(targetNodeId, {
    items: items.map(item => (item.id === sliceItemId ? { ...item, replaceSrc, replaceNodeId } : item)),
  });
  sendWindowEvent('orvex_focus_node', { nodeId: targetNodeId });
}

/** The user has clicked a node while picking. A slice takes one picture; references are picked until the user is done. */
export function pickNode({ nodeId: sourceNodeId, state }: PickCandidate): void {
  const { targetNodeId, purpose, sliceItemId } = referencePickStore.getState();
  if (!targetNodeId) return;
  if (state === 'disabled') {
    log.info('节点 disabled，不处理');
    return;
  }
  log.info('热区点击', { sourceNodeId, targetNodeId, purpose });
  if (sliceItemId) {
    void replaceSlice(targetNodeId, sliceItemId, sourceNodeId);
    exitReferencePick();
  } else if (state === 'connected') disconnectEdge(sourceNodeId, targetNodeId);
  else connectEdge(sourceNodeId, targetNodeId);
}
