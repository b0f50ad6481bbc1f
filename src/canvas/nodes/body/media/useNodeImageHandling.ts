import { openDocument } from '@/canvas/model/openDocument';
import type { CanvasNodeData } from '@/canvas/model/records';
import { sendWindowEvent } from '@/common/windowEvents';
import { mediaSourcesOf } from './resolveNodeMedia';
import { type NodeMediaState, useResolvedMedia } from './useResolvedMedia';

/** The media of a content node. A thumbnail that had to be made is written into the node, without an undo step. */
export function useNodeImageHandling(nodeId: string, data: CanvasNodeData): NodeMediaState {
  return useResolvedMedia(mediaSourcesOf(data), thumbnail => {
    const now = openDocument.node(nodeId)?.data;
    if (!now || now.thumbnail || now.image !== data.image || now.video !== data.video) return;
    sendWindowEvent('orvex_update_node_data', { nodeId, data: { thumbnail }, recordHistory: false });
  });
}
