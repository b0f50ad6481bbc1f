import { originalityAtCreation } from '@/canvas/model/originality/nodeOriginality';
import type { CanvasNodeData } from '@/canvas/model/records';
import { dragTypes } from '@/canvas/view/import/dragTypes';
import type { LibraryItem } from '@/storage/library/records';

function nodeDataOf({ id, type, url, name, prompt }: LibraryItem): CanvasNodeData {
  // Without its mode a text would be an empty node.
  if (type === 'text') return { mode: 'TEXT', apiModel: 'Asset', prompt, name };
  return originalityAtCreation({ [type]: url, apiModel: 'Asset', prompt }, id);
}

/** Fills a drag with the node that the canvas makes of this asset. */
export function startAssetDrag(asset: LibraryItem, drag: DataTransfer): void {
  drag.setData(dragTypes.node, 'UNIVERSAL');
  drag.setData(dragTypes.nodeData, JSON.stringify(nodeDataOf(asset)));
  drag.effectAllowed = 'copy';
}
