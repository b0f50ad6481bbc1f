import { mapList, mapRecord } from '@/canvas/model/lists';
import { fieldsHolding, primaryMediaFields } from '@/canvas/model/nodeFields';
import { originalityAfterPersist } from '@/canvas/model/originality/nodeOriginality';
import type { CanvasNode, CanvasNodeData } from '@/canvas/model/records';
import { mapWorkbenchMedia } from '@/canvas/model/workbenchFields';
import { isRecord } from '@/common/isRecord';
import type { PersistedMedia } from './embeddedMedia';

/** The fields by which a node knows its file. */
export type StoredFile = Pick<PersistedMedia, 'assetUrl' | 'filePath' | 'assetId'> & { hash?: string };

type Writeback = ReadonlyMap<string, StoredFile>;

const mediumFields = fieldsHolding('medium');
const listFields = ['images', 'otherAudioUrls'];

function moveIntoFiles(data: CanvasNodeData, writeback: Writeback): CanvasNodeData {
  const addressOf = (url: string) => writeback.get(url)?.assetUrl || url;
  const moved = mapRecord(data, (value, field) => {
    if (mediumFields.includes(field)) return addressOf(value as string);
    // The previous result comes back when the run that is to replace it fails.
    if (field === 'previousResult') return isRecord(value) ? moveIntoFiles(value, writeback) : value;
    return Array.isArray(value) && listFields.includes(field) ? mapList(value, addressOf) : value;
  });
  const main = primaryMediaFields.find(field => moved[field] !== data[field]);
  const file = main && writeback.get(data[main] as string);
  const named = file && {
    localFilePath: file.filePath,
    hash: file.hash,
    ...(file.assetId && { assetId: file.assetId }),
    ...(data.mediaUnstored && { mediaUnstored: undefined }),
  };
  return mapWorkbenchMedia(named ? { ...moved, ...named } : moved, addressOf);
}

function withFiles(nodeId: string, data: CanvasNodeData, writeback: Writeback): CanvasNodeData {
  const changed = moveIntoFiles(data, writeback);
  const originality = changed === data ? null : originalityAfterPersist(nodeId, changed);
  return originality ? { ...changed, originality } : changed;
}

/**
 * Puts the files that a save made of embedded media into the live canvas. What the user has replaced since stays. The
 * list itself comes back when nothing changes.
 */
export function applyMediaWriteback(nodes: CanvasNode[], writeback: Writeback): CanvasNode[] {
  if (writeback.size === 0) return nodes;
  return mapList(nodes, node => {
    if (node.type === 'group' || !node.data) return node;
    const data = withFiles(node.id, node.data, writeback);
    return data === node.data ? node : { ...node, data };
  });
}
