import { dragTypes } from '@/canvas/view/import/dragTypes';
import { nodeDataOfAsset } from '@/library/items/placeAsset';
import type { LibraryItem } from '@/storage/library/records';

/** Fills a drag with the node that the canvas makes of this asset. */
export function startAssetDrag(asset: LibraryItem, drag: DataTransfer): void {
  drag.setData(dragTypes.node, 'UNIVERSAL');
  drag.setData(dragTypes.nodeData, JSON.stringify(nodeDataOfAsset(asset)));
  drag.effectAllowed = 'copy';
}
