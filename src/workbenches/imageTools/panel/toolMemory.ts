import { registerNodeCache } from '@/canvas/model/nodeCaches';
import { LruMap } from '@/common/lruMap';

/** What a tool was last set to on a node. */
interface ToolDraft<Params> {
  params: Params;
  /** Only one that the user has typed. */
  prompt?: string;
}

const drafts = new LruMap<string, ToolDraft<unknown>>(200);

registerNodeCache({
  clear(nodeIds) {
    for (const [key] of [...drafts]) if (nodeIds.includes(key.split(' ')[1] ?? '')) drafts.delete(key);
  },
  clearAll: () => drafts.clear(),
});

export const readDraft = <Params>(nodeId: string, tool: string) =>
  drafts.get(`${tool} ${nodeId}`) as ToolDraft<Params> | undefined;

export const keepDraft = <Params>(nodeId: string, tool: string, draft: ToolDraft<Params>): void =>
  drafts.set(`${tool} ${nodeId}`, draft);
