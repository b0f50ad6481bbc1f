import { connectedSourceIds } from '@/canvas/model/connections';
import type { MentionedAsset } from '@/canvas/model/mentions/records';
import { nodesById } from '@/canvas/model/nodeIndex';
import { getNodeMedia } from '@/canvas/model/nodeMedia';
import type { CanvasConnection, CanvasNode, CanvasNodeData } from '@/canvas/model/records';
import { isSamePicture } from '../../results/samePicture';
import { expandSource } from './collectReferences';

/** A mentioned picture as its node has it now: the mention may be as old as the link by which the picture first showed. */
export function followMentionedImage(
  mentioned: MentionedAsset,
  nodes: readonly CanvasNode[],
): MentionedAsset {
  const { nodeId = '', imageIndex = -1, imageUrl } = mentioned;
  const data = nodesById(nodes).get(nodeId)?.data as CanvasNodeData | undefined;
  const shown = data && getNodeMedia(data).image;
  if (!shown || !imageUrl) return mentioned;
  const { image, images: slots = [] } = data;
  // It may still name the link of a picture that is a file by now.
  const present = [shown, image, ...slots].find(url => url && isSamePicture(url, imageUrl));
  return { ...mentioned, imageUrl: present ?? (slots[imageIndex] || shown) };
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
