import { create } from 'zustand';
import { isAutoNumberName } from '@/canvas/model/mentions/assetName';
import { registerNodeCache } from '@/canvas/model/nodeCaches';
import { workbenchTitleOf } from '@/canvas/model/nodeNames';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNodeData } from '@/canvas/model/records';
import { trimmedText } from '@/common/texts';

const givenName = (text: unknown) => (isAutoNumberName(trimmedText(text)) ? '' : trimmedText(text));

/** `stored` is the user's own name, empty when there is none. */
export function nodeNames(data: CanvasNodeData): { stored: string; shown: string } {
  const stored = givenName(data.name);
  const own = stored || trimmedText(data.autoName) || givenName(data.fileName);
  return { stored, shown: own || workbenchTitleOf(data) || '未命名' };
}

export const useRenaming = create<{ nodeId: string | null }>(() => ({ nodeId: null }));

export function startRenaming(nodeId: string): void {
  if (!isCanvasReadonly()) useRenaming.setState({ nodeId });
}

export const endRenaming = () => useRenaming.setState({ nodeId: null });

registerNodeCache({
  clear: nodeIds => nodeIds.some(id => id === useRenaming.getState().nodeId) && endRenaming(),
  clearAll: endRenaming,
});
