import { connectedSourceIds } from '@/canvas/model/connections';
import type { MentionedAsset } from '@/canvas/model/mentions/records';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { nodesById } from '@/canvas/model/nodeIndex';
import { getNodeMedia } from '@/canvas/model/nodeMedia';
import type { CanvasConnection, CanvasNode, CanvasNodeData } from '@/canvas/model/records';
import { isSamePicture } from '../../results/samePicture';
import { expandSource } from './collectReferences';
import type { ImageReference } from './records';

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
