import { trimmedText } from '@/common/texts';
import type { WindowEvents } from '@/common/windowEvents';
import type { DocumentStore } from '../documentStore';
import { shownImageOf } from '../nodeContent';
import { type CanvasNode, type CanvasNodeData, isContent } from '../records';

export interface PanoramaRequest {
  nodeId: string;
  source?: string;
}

/** A panorama that was made from a picture has no picture of its own. */
const panoramaOf = (data: CanvasNodeData) => trimmedText(data.panoramaSource) || shownImageOf(data);

/** The picture that a panorama node shows: the one that it was made from, else the first that feeds it. */
function upstreamPanorama(
  { id, data }: CanvasNode,
  document: Pick<DocumentStore, 'node' | 'connections'>,
): string | undefined {
  const sources = document.connections
    .flatMap(({ source, target }) => (target === id && document.node(source)) || [])
    .filter(isContent)
    .filter(node => panoramaOf(node.data));
  const shown = sources.find(source => source.id === data.sourceNodeId) ?? sources[0];
  return shown && panoramaOf(shown.data);
}

/** The picture that a request for the panorama viewer means; nothing when its node is gone. */
export function panoramaRequest(
  { nodeId, source }: WindowEvents['orvex_open_panorama_viewer'],
  document: Pick<DocumentStore, 'node' | 'connections'>,
): PanoramaRequest | undefined {
  const node = document.node(nodeId);
  if (!node) return undefined;
  if (typeof source === 'string') return { nodeId, source };
  const shown = node.data.nodeKind === 'panorama' ? upstreamPanorama(node, document) : undefined;
  return { nodeId, ...(shown && { source: shown }) };
}
