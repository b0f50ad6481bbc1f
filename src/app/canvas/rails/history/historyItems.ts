import { getNodeTitle } from '@/canvas/model/nodeNames';
import { getNodePreview } from '@/canvas/model/nodePreview';
import { type CanvasNode, isContent } from '@/canvas/model/records';
import { isHiddenRetouchDraft } from '@/canvas/model/retouchDrafts';
import { trimmedText } from '@/common/texts';

export type HistoryTab = 'image' | 'video' | 'audio';

export interface GenerationHistoryItem {
  nodeId: string;
  tab: HistoryTab;
  /** A picture, or a film that has no poster yet. */
  thumb?: string;
  name: string;
  prompt: string;
}

/** The nodes that hold a medium, newest first. */
export function listGenerationHistory(nodes: readonly CanvasNode[]): GenerationHistoryItem[] {
  return nodes
    .flatMap((node): GenerationHistoryItem | [] => {
      if (!isContent(node) || isHiddenRetouchDraft(node)) return [];
      const { kind, src, media } = getNodePreview(node);
      if (kind !== 'image' && kind !== 'video' && kind !== 'audio') return [];
      return {
        nodeId: node.id,
        tab: kind,
        thumb: kind === 'audio' ? undefined : (src ?? media),
        name: getNodeTitle(node.data),
        prompt: trimmedText(node.data.prompt),
      };
    })
    .reverse();
}
