import type { CanvasNode, CanvasNodeData } from '@/canvas/model/records';

/** A picture of the project that can become its cover. */
export interface CoverCandidate {
  nodeId: string;
  url: string;
}

/** One picture of each node that has one, each picture once. */
export function coverCandidates(nodes: readonly CanvasNode[]): CoverCandidate[] {
  const byUrl = new Map<string, CoverCandidate>();
  for (const { id, data } of nodes) {
    const { thumbnail, image, images, selectedImageIndex = 0 } = (data ?? {}) as CanvasNodeData;
    const url = thumbnail || image || (Array.isArray(images) ? images[selectedImageIndex] : undefined);
    if (typeof url === 'string' && url && !byUrl.has(url)) byUrl.set(url, { nodeId: id, url });
  }
  return [...byUrl.values()];
}
