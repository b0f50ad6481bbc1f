import { addToCanvas, buildContentNode, newNodeSize } from '@/canvas/model/commands/addNodes';
import { buildConnection } from '@/canvas/model/connections';
import { openDocument } from '@/canvas/model/openDocument';
import { placeInView } from '@/canvas/model/placement/placeInView';
import type { CanvasNodeData, Size } from '@/canvas/model/records';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import type { BatchResult, RunNodeData } from '../records';

const gap = 40;

/** How many results a record asks for. Some models always answer the same number. */
export function outputCountOf({ apiModel, count = 1 }: RunNodeData): number {
  return getModelConfig(apiModel)?.fixedImageCount ?? Math.max(1, count);
}

/** What a node holds while its run is under way. Several images share one node, a slot each. */
export function loadingFields(imageCount: number, now: number): CanvasNodeData {
  return {
    status: 'loading',
    progress: 0,
    loadingStartedAt: now,
    ...(imageCount > 1 && { images: new Array<string>(imageCount).fill(''), selectedImageIndex: 0 }),
  };
}

export const batchOf = (sourceId: string, resultIds: string[], imageCount: number): BatchResult => ({
  sourceId,
  resultIds,
  imageCount,
  isMultiImageMode: imageCount > 1,
});

/** A node that waits has the shape of what it waits for, so that nothing jumps when that arrives. */
function resultSize({ aspectRatio = '', width, height }: RunNodeData): Size {
  const [across = 1, down = 1] = width && height ? [width, height] : aspectRatio.split(':').map(Number);
  const ratio = across / down;
  if (!(ratio > 0 && Number.isFinite(ratio))) return newNodeSize;
  const stretch = Math.sqrt(Math.min(3, Math.max(1 / 3, ratio)));
  return { width: Math.round(newNodeSize.width * stretch), height: Math.round(newNodeSize.height / stretch) };
}

/**
 * Puts the result nodes of a run on the canvas as one undo step, connected from their sources. They are always one
 * batch: every batch gets all references, so one for each source would pay again for the same request.
 */
export function onGenerateBatch(
  sourceIds: readonly string[],
  count: number,
  record: RunNodeData,
  anchorId = sourceIds[0],
): BatchResult[] {
  const [nodeCount, imageCount] = record.mode === 'IMAGE' ? [1, count] : [count, 1];
  const size = resultSize(record);
  const columns = Math.ceil(Math.sqrt(nodeCount));
  const [across, down] = [size.width + gap, size.height + gap];
  const block = { width: columns * across - gap, height: Math.ceil(nodeCount / columns) * down - gap };
  const { x, y } = placeInView({ nodes: openDocument.nodes, anchorId, block });
  const now = Date.now();
  const nodes = Array.from({ length: nodeCount }, (_, index) =>
    buildContentNode(
      { x: x + (index % columns) * across, y: y + Math.floor(index / columns) * down },
      { ...record, ...loadingFields(imageCount, now) },
      { size },
    ),
  );
  const sources = sourceIds.filter(id => openDocument.node(id));
  const connections = nodes.flatMap(node => sources.map(source => buildConnection(source, node.id, now)));
  if (!addToCanvas({ nodes, connections })) return [];
  return [
    batchOf(
      sources[0] ?? '',
      nodes.map(({ id }) => id),
      imageCount,
    ),
  ];
}
