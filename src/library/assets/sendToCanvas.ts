import { addToCanvas, buildContentNode } from '@/canvas/model/commands/addNodes';
import { boundsOfBlock, placePastedNodes } from '@/canvas/model/copies/clipboard';
import { placeInView } from '@/canvas/model/placement/placeInView';
import { importGridCell } from '@/canvas/view/import/importPlaces';
import type { LibraryItem } from '@/storage/library/records';
import { handleAddAssetToCanvas, nodeDataOfAsset } from '../items/placeAsset';

/** Several items come as files do that are dropped together: in a grid, and as one undo step. */
export function sendToCanvas(items: readonly LibraryItem[]): void {
  if (items.length < 2) {
    items.forEach(handleAddAssetToCanvas);
    return;
  }
  const grid = items.map((item, index) =>
    buildContentNode(importGridCell({ x: 0, y: 0 }, index, items.length), nodeDataOfAsset(item)),
  );
  addToCanvas({ nodes: placePastedNodes(grid, placeInView({ block: boundsOfBlock(grid) })) });
}
