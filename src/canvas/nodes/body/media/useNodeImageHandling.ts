import { openDocument } from '@/canvas/model/openDocument';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNodeData } from '@/canvas/model/records';
import { platformHost } from '@/platform/platformHost';
import { patchNode } from '@/projects/nodePatches';
import { persistEmbeddedMedia } from '@/projects/services';
import { mediaSourcesOf } from './resolveNodeMedia';
import { forgetSmallPictures } from './thumbnails';
import { type NodeMediaState, useResolvedMedia } from './useResolvedMedia';

/**
 * The next save would make the file too. But every new thumbnail puts that save off, so a long pan would pile up
 * hundreds of them as texts in the document.
 */
async function asFile(thumbnail: string): Promise<string> {
  if (!platformHost.capabilities.localFiles || !thumbnail.startsWith('data:')) return thumbnail;
  const file = await persistEmbeddedMedia(thumbnail).catch(() => null);
  return file?.assetUrl ?? thumbnail;
}

async function keepThumbnail(nodeId: string, { image, video }: CanvasNodeData, made: string) {
  function isWanted() {
    const now = openDocument.node(nodeId)?.data;
    return now && !now.thumbnail && now.image === image && now.video === video && !peekCanvasReadonly();
  }
  if (!isWanted()) return;
  const thumbnail = await asFile(made);
  if (!isWanted()) return;
  patchNode(nodeId, { data: { thumbnail }, recordHistory: false });
  forgetSmallPictures(video || image || '');
}

/** The media of a content node. A thumbnail that had to be made is written into the node, without an undo step. */
export function useNodeImageHandling(nodeId: string, data: CanvasNodeData): NodeMediaState {
  return useResolvedMedia(mediaSourcesOf(data), made => void keepThumbnail(nodeId, data, made));
}
