import { type CanvasNodeData, isContent } from '@/canvas/model/records';
import { isAssetReference } from '@/common/assetUrl';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { isPackable } from '@/projects/packages/mediaSources';
import { listMediaUrls, mapMediaUrls } from '@/projects/packages/nodeMedia';
import type { StoredMediaKind } from '@/storage/assets/persistMedia';
import type { ToolboxContent } from './records';

/** Stores a medium on this device, and answers its new address. */
export type CopyMedium = (url: string, kind: StoredMediaKind) => Promise<string>;

export interface CopyFailure {
  url: string;
  reason: string;
}

const log = createLog('toolbox');

const videoFields = /video|clip/i;
const audioFields = /^(audio|refAudios|apiRefAudios|audioSourceUrls)$/;

function kindOf(url: string, data: CanvasNodeData): StoredMediaKind {
  const fields = Object.keys(data).filter(field => [data[field]].flat().includes(url));
  if (fields.some(field => videoFields.test(field))) return 'video';
  return fields.some(field => audioFields.test(field)) ? 'audio' : 'image';
}

const mediaToCopy = (data: CanvasNodeData) =>
  listMediaUrls(data).filter(url => isPackable(url) && !isAssetReference(url));

/** Copies remote and embedded media, one after the other and each once. What fails keeps its address. */
export async function localizeToolboxMedia(content: ToolboxContent, copy: CopyMedium) {
  const copies = new Map<string, string>();
  const failures: CopyFailure[] = [];
  for (const { data } of content.nodes.filter(isContent)) {
    for (const url of mediaToCopy(data).filter(each => !copies.has(each))) {
      const copied = await copy(url, kindOf(url, data)).catch(error => {
        log.warn('素材拷贝失败，保留原地址', url.slice(0, 80));
        failures.push({ url, reason: errorMessage(error) });
        return url;
      });
      copies.set(url, copied);
    }
  }
  const nodes = content.nodes.map(node =>
    isContent(node) ? { ...node, data: mapMediaUrls(node.data, url => copies.get(url) ?? url) } : node,
  );
  return { content: { ...content, nodes }, failures };
}
