import { addToCanvas, buildContentNode, newNodeSize } from '@/canvas/model/commands/addNodes';
import { buildConnection } from '@/canvas/model/connections';
import { nodeAbsoluteBox } from '@/canvas/model/geometry';
import { fitMediaNodeSize, sizeLikeMediumOf, sizeOrdered } from '@/canvas/model/mediaSize';
import { hasNodeMedia } from '@/canvas/model/nodeContent';
import { openDocument } from '@/canvas/model/openDocument';
import { revealRect } from '@/canvas/model/placement/placeInView';
import { isNoticed, placeNearAnchor } from '@/canvas/model/placement/placeNearAnchor';
import { type CanvasNodeData, isContent, type Point, type Size } from '@/canvas/model/records';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import type { RunNodeData } from '../records';

const gap = 40;

/** Room for the connection, and for the handles at both of its ends. */
const anchorGap = 96;

/** How many results a record asks for. Some models always answer the same number. */
export function outputCountOf({ apiModel, count = 1 }: RunNodeData): number {
  return getModelConfig(apiModel)?.fixedImageCount ?? Math.max(1, count);
}

/** The data of a node whose run is under way. Several images share one node, a slot each. */
export function loadingFields(imageCount: number, now: number): CanvasNodeData {
  return {
    status: 'loading',
    progress: 0,
    loadingStartedAt: now,
    ...(imageCount > 1 && { images: new Array<string>(imageCount).fill(''), selectedImageIndex: 0 }),
  };
}

/** A node that waits has the shape of what it waits for, so that nothing jumps when that arrives. */
function resultSize(record: RunNodeData, anchorId?: string): Size {
  const { mode } = record;
  const ordered = sizeOrdered(record);
  if (ordered) return ordered;
  if (mode !== 'IMAGE' && mode !== 'VIDEO') return newNodeSize;
  // Without an ordered shape, a result follows its reference, and a film made from words is wide.
  const anchor = anchorId ? openDocument.node(anchorId) : undefined;
  const isSeen = anchor && isContent(anchor) && hasNodeMedia(anchor.data) && !anchor.data.audio;
  return (isSeen && sizeLikeMediumOf(anchor)) || (mode === 'VIDEO' ? fitMediaNodeSize(16, 9) : newNodeSize);
}

function rightmost(nodeIds: readonly string[]): string | undefined {
  const edges = nodeIds.flatMap(id => {
    const node = openDocument.node(id);
    const box = node && nodeAbsoluteBox(node, openDocument.nodes);
    return box ? { id, edge: box.x + box.width } : [];
  });
  return edges.sort((a, b) => b.edge - a.edge)[0]?.id;
}

/** What was ordered from one node, one after the other. */
let series: { anchorId?: string; ids: readonly string[] } = { ids: [] };

/** Who sees one of his orders being made finds the canvas where it was for the next one from there. */
function isSeriesSeen(anchorId: string | undefined): boolean {
  const made = series.anchorId === anchorId ? series.ids.flatMap(id => openDocument.node(id) ?? []) : [];
  return made.some(
    node => node.data.status === 'loading' && isNoticed(nodeAbsoluteBox(node, openDocument.nodes)),
  );
}

/**
 * Finds the place for a run's results, and shows it: users see at once where their result will appear. Where a part
 * of that shows already, the canvas stays, or the click on the next reference would miss.
 */
function placeResults(block: Size, anchorId: string | undefined): Point {
  const beside = anchorId && { anchorId, anchorGap };
  const { position } = placeNearAnchor({ block, gap, ...beside });
  const place = { ...block, ...position };
  if (!isNoticed(place) && !isSeriesSeen(anchorId)) revealRect(place);
  return position;
}

/** Puts the result nodes of a run on the canvas as one undo step, connected from their sources. Answers their ids. */
export function onGenerateBatch(
  sourceIds: readonly string[],
  count: number,
  record: RunNodeData,
  anchorId = rightmost(sourceIds),
): string[] {
  const [nodeCount, imageCount] = record.mode === 'IMAGE' ? [1, count] : [count, 1];
  const size = resultSize(record, anchorId);
  const columns = Math.ceil(Math.sqrt(nodeCount));
  const [across, down] = [size.width + gap, size.height + gap];
  const block = { width: columns * across - gap, height: Math.ceil(nodeCount / columns) * down - gap };
  const { x, y } = placeResults(block, anchorId);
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
  const ids = nodes.map(({ id }) => id);
  series = { anchorId, ids: series.anchorId === anchorId ? [...series.ids, ...ids] : ids };
  return ids;
}
