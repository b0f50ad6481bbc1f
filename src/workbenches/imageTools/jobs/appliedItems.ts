import { isRecord } from '@/common/isRecord';
import { type NodeWorkKind, startNodeWork } from '@/projects/nodeWork';

/** The items of an element edit that a run has carried out. They would be paid for again if they stayed. */
export const appliedItems: NodeWorkKind<string[]> = {
  name: 'elementEdit.applied',
  merge({ elementEdit: session }, itemIds) {
    if (!isRecord(session) || !Array.isArray(session.items)) return undefined;
    const items = session.items.filter(item => !(isRecord(item) && itemIds.includes(String(item.id))));
    if (items.length === session.items.length) return undefined;
    const rev = typeof session.rev === 'number' ? session.rev : 0;
    return { elementEdit: { ...session, items, rev: rev + 1 } };
  },
};

/** Takes them out of their node, wherever that is by now. */
export const removeAppliedItems = (nodeId: string, projectId: string | undefined, itemIds: string[]) =>
  startNodeWork(appliedItems, { nodeId, projectId, part: itemIds.join() }, ({ land }) => land(itemIds));
