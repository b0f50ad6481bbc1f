import { connectedSourceIds } from '@/canvas/model/connections';
import type { MentionedAsset } from '@/canvas/model/mentions/records';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { nodesById } from '@/canvas/model/nodeIndex';
import { getNodeMedia } from '@/canvas/model/nodeMedia';
import type { CanvasConnection, CanvasNode, CanvasNodeData } from '@/canvas/model/records';
import { isSamePicture } from '../../results/samePicture';
import { expandSource } from './collectReferences';
import type { ImageReference, MediaEntry } from './records';

/** Brings the references that a node has stored in step with the canvas, before the node runs again. */

function refreshImage(reference: ImageReference, data: CanvasNodeData): ImageReference {
  const shown = getNodeMedia(data).image;
  if (!shown) return reference;
  const slots = data.images ?? [];
  // The reference may still name the link of a picture that is a file by now.
  const present = [shown, data.image, ...slots].find(url => url && isSamePicture(url, reference.imageUrl));
  const imageUrl = present ?? (slots[reference.imageIndex ?? -1] || shown);
  if (imageUrl === reference.imageUrl) return reference;
  const imageIndex = slots.filter(Boolean).length > 1 ? slots.indexOf(imageUrl) : undefined;
  return withoutUndefined({ ...reference, imageUrl, imageIndex });
}

/** A mentioned picture as its node has it now: the mention may be as old as the link by which the picture first showed. */
export function followMentionedImage(
  mentioned: MentionedAsset,
  nodes: readonly CanvasNode[],
): MentionedAsset {
  const { nodeId, imageIndex, imageUrl } = mentioned;
  const node = nodeId && imageUrl ? nodesById(nodes).get(nodeId) : undefined;
  if (!node || !imageUrl) return mentioned;
  const now = refreshImage({ source: 'canvas-node', imageUrl, imageIndex }, node.data as CanvasNodeData);
  return { ...mentioned, imageUrl: now.imageUrl };
}

/** Follows nodes whose image was replaced, and drops references to nodes that are gone. */
export function refreshReferenceImages(stored: readonly ImageReference[], nodes: readonly CanvasNode[]) {
  const references: ImageReference[] = [];
  const dropped: ImageReference[] = [];
  for (const reference of stored) {
    const nodeId = reference.source === 'canvas-node' ? reference.nodeId : undefined;
    const node = nodeId ? nodesById(nodes).get(nodeId) : undefined;
    if (nodeId && !node) dropped.push(reference);
    else references.push(node ? refreshImage(reference, node.data as CanvasNodeData) : reference);
  }
  const refreshed = references.filter(reference => !stored.includes(reference)).length;
  return { references, dropped, refreshed, changed: dropped.length + refreshed > 0 };
}

/** Follows replaced videos or audios, and drops those of deleted nodes. The list of their node ids may be shorter. */
export function refreshUrlsFromNodes(stored: {
  urls: readonly string[];
  nodeIds: readonly string[];
  nodes: readonly CanvasNode[];
  key: 'video' | 'audio';
}) {
  const { urls, nodeIds, nodes, key } = stored;
  const listed = nodeIds.flatMap(id => nodesById(nodes).get(id) ?? []);
  const holders = urls.map((url, position) => {
    const holds = ({ data }: CanvasNode) => data[key] === url;
    return listed.find(holds) ?? (position < nodeIds.length ? nodes.find(holds) : undefined);
  });
  let refreshed = 0;
  const entries = urls.flatMap((url, position): MediaEntry[] => {
    const holder = holders[position];
    const nodeId = nodeIds[position];
    if (holder) return [{ url, nodeId: holder.id }];
    if (!nodeId || holders.some(other => other?.id === nodeId)) return [{ url }];
    const node = nodesById(nodes).get(nodeId);
    if (!node) return [];
    const current = getNodeMedia(node.data as CanvasNodeData)[key];
    if (current) refreshed++;
    return [{ url: current ?? url, nodeId }];
  });
  const dropped = urls.length - entries.length;
  return { entries, dropped, refreshed, changed: dropped + refreshed > 0 };
}

/** Node id → the node through which it is connected to the target: itself, its group or its fold stack. */
export type ConnectionContext = ReadonlyMap<string, string>;

export function traceConnections(
  targetId: string,
  nodes: readonly CanvasNode[],
  connections: readonly CanvasConnection[],
): ConnectionContext {
  const sources = connectedSourceIds(targetId, connections).flatMap(id => nodesById(nodes).get(id) ?? []);
  return new Map([
    ...sources.flatMap(source => expandSource(source, nodes, true).map(({ id }) => [id, source.id] as const)),
    ...sources.map(({ id }) => [id, id] as const),
  ]);
}

/**
 * Drops what the user has disconnected and takes in what is newly connected. A new item takes a freed place first,
 * so that the numbers by which the prompt calls the others stay right.
 */
export function mergeUpstreamReferences<Item>(
  current: readonly Item[],
  upstream: readonly Item[],
  keyOf: (item: Item) => string | undefined,
  context: ConnectionContext,
  { pinned, canvasFirst }: { pinned?: (item: Item) => boolean; canvasFirst?: boolean } = {},
) {
  const known = new Set(current.flatMap(item => [keyOf(item), context.get(keyOf(item) ?? '')]));
  const waiting = upstream.filter(item => {
    const key = keyOf(item);
    return key && !known.has(key) && !known.has(context.get(key) ?? key);
  });
  const added = waiting.length;
  let disconnected = 0;
  const items = current.flatMap(item => {
    const key = keyOf(item);
    if (!key || context.has(key) || pinned?.(item)) return [item];
    disconnected++;
    return waiting.splice(0, 1);
  });
  const firstOutsider = canvasFirst ? items.findIndex(item => !keyOf(item)) : -1;
  items.splice(firstOutsider < 0 ? items.length : firstOutsider, 0, ...waiting);
  return { items, disconnected, added, changed: disconnected + added > 0 };
}
