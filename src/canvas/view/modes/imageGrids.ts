import { openDocument } from '@/canvas/model/openDocument';
import { patchNode } from '@/projects/nodePatches';

/** Nodes show their chosen picture again. What is laid over that would mean nothing on a grid of them all. */
export function closeImageGrids(): void {
  for (const { id } of openDocument.nodes.filter(({ data }) => data.isMultiImageExpanded)) {
    patchNode(id, { data: { isMultiImageExpanded: false }, recordHistory: false });
  }
}
