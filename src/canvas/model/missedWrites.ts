import type { MissedWrite } from '@/storage/missedWrites/missedWriteJournal';
import { mapList } from './lists';
import { patchData } from './patchData';
import type { CanvasNode, CanvasNodeData } from './records';
import { errorFields, workingFields } from './runFields';

/** True while a node waits for a result that came at `savedAt`: it runs or failed, and wasn't started again since. */
export function isMissedWriteTarget(data: unknown, savedAt: number): boolean {
  const { status, slotsPending = false, loadingStartedAt = 0 } = (data ?? {}) as CanvasNodeData;
  return (status === 'loading' || status === 'error' || slotsPending) && loadingStartedAt <= savedAt;
}

export function applyMissedWrites(nodes: CanvasNode[], writes: readonly MissedWrite[]): CanvasNode[] {
  if (nodes.length === 0 || writes.length === 0) return nodes;
  const byNode = new Map(writes.map(write => [write.nodeId, write]));
  return mapList(nodes, node => {
    const write = byNode.get(node.id);
    if (!write || node.type === 'group' || !isMissedWriteTarget(node.data, write.savedAt)) return node;
    const data = patchData(node.data, write.patch);
    for (const field of [...workingFields, ...errorFields]) delete data[field];
    return { ...node, data };
  });
}
