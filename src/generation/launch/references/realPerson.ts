import { nodesById } from '@/canvas/model/nodeIndex';
import { type CanvasNode, isContent } from '@/canvas/model/records';
import { isUsableText } from '@/common/texts';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import type { ImageReference } from './records';

/** Swaps the media of real-person nodes for the addresses under which the model's channel has them registered. */
export function createRealPersonReferenceResolver({
  modelId,
  getNodes,
}: {
  modelId: string;
  getNodes: () => readonly CanvasNode[];
}) {
  function swap(
    urls: readonly string[],
    sources: readonly { nodeId?: string; imageUrl?: string }[],
  ): string[] {
    const registered = new Map<string | undefined, string>();
    for (const { nodeId = '', imageUrl } of getModelConfig(modelId)?.referenceChannel ? sources : []) {
      const node = nodesById(getNodes()).get(nodeId);
      if (!node || !isContent(node)) continue;
      const { source, realPersonAssetUrl } = node.data.meta ?? {};
      if (source === 'realPerson' && isUsableText(realPersonAssetUrl)) {
        registered.set(imageUrl ?? node.data.video, realPersonAssetUrl);
      }
    }
    return urls.map(url => registered.get(url) ?? url);
  }

  return {
    images: (urls: readonly string[], references: readonly ImageReference[]) =>
      swap(
        urls,
        references.filter(({ source }) => source === 'canvas-node'),
      ),
    videos: (urls: readonly string[], nodeIds: readonly string[]) =>
      swap(
        urls,
        nodeIds.map(nodeId => ({ nodeId })),
      ),
  };
}
