import { addToCanvas, buildContentNode, newNodeSize } from '@/canvas/model/commands/addNodes';
import { createNewNodeId } from '@/canvas/model/commands/ids';
import { buildConnection } from '@/canvas/model/connections';
import { fitMediaNodeSize } from '@/canvas/model/mediaSize';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { titleToNodeName, uniqueNodeName } from '@/canvas/model/nodeNames';
import { openDocument } from '@/canvas/model/openDocument';
import { makeOriginality } from '@/canvas/model/originality/nodeOriginality';
import { placeInView } from '@/canvas/model/placement/placeInView';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNodeData } from '@/canvas/model/records';
import { assetHashOf } from '@/common/assetUrl';
import { createLog } from '@/common/log';
import { persistAudioToNode } from '@/generation/services';

const log = createLog('music/media');

/** The size of the films that the host makes. */
const filmSize = fitMediaNodeSize(1280, 720);

/** A song, a track or a film. */
interface SongMedium {
  anchorNodeId: string;
  kind: 'audio' | 'video';
  url: string;
  name: string;
  localFilePath?: string;
}

function isRequest(detail: Partial<SongMedium> | null): boolean {
  const isKnown = detail?.kind === 'audio' || detail?.kind === 'video';
  return isKnown && typeof detail.url === 'string' && detail.url !== '';
}

/** Puts a song or its film beside the node that asked for it. Answers whether there is a node now. */
export function insertOnCanvas(detail: SongMedium, nodeName?: string): boolean {
  if (!isRequest(detail) || isCanvasReadonly()) return false;
  const { anchorNodeId, kind, url, name: title = '', localFilePath } = detail;
  const id = createNewNodeId();
  const size = kind === 'video' ? filmSize : newNodeSize;
  const anchor = openDocument.node(anchorNodeId);
  const medium: CanvasNodeData = {
    [kind]: url,
    hash: assetHashOf(url),
    mode: kind === 'audio' ? 'AUDIO' : 'VIDEO',
    status: 'success',
  };
  const data = withoutUndefined({
    ...medium,
    name: uniqueNodeName(nodeName ?? titleToNodeName(title), openDocument.nodes) || undefined,
    audioTitle: kind === 'audio' && title ? title : undefined,
    localFilePath: localFilePath || undefined,
    originality: makeOriginality('generated', 'generate', medium, id) ?? undefined,
  });
  const position = placeInView({ anchorId: anchor?.id, block: size });
  const isThere = addToCanvas({
    nodes: [buildContentNode(position, data, { id, size })],
    connections: anchor ? [buildConnection(anchor.id, id, Date.now())] : [],
  });
  // Only the maker has the sound yet, and its link runs out.
  if (isThere && kind === 'audio' && !url.startsWith('asset://'))
    persistAudioToNode(id, url).catch(error => log.warn('插入的音频未能保存到本地', error));
  return isThere;
}
