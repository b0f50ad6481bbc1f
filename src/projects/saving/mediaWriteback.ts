import { mapList } from '@/canvas/model/lists';
import { fieldsHolding, primaryMediaFields } from '@/canvas/model/nodeFields';
import { originalityAfterPersist } from '@/canvas/model/originality/nodeOriginality';
import type { CanvasNode, CanvasNodeData } from '@/canvas/model/records';
import { mapWorkbenchMedia } from '@/canvas/model/workbenchFields';
import type { PersistedMedia } from './embeddedMedia';

/** The fields by which a node knows its file. */
export type StoredFile = Pick<PersistedMedia, 'assetUrl' | 'filePath' | 'assetId'> & { hash?: string };

type Writeback = ReadonlyMap<string, StoredFile>;
type Fields = Record<string, unknown>;

const mediumFields = fieldsHolding('medium');

/** The address of the file that a text has become; anything else as it is. */
function addressOf(value: unknown, writeback: Writeback): unknown {
  return (typeof value === 'string' && writeback.get(value)?.assetUrl) || value;
}

function moveIntoFiles(data: CanvasNodeData, writeback: Writeback): CanvasNodeData {
  const changes: Fields = {};
  for (const field of mediumFields) {
    const address = addressOf(data[field], writeback);
    if (address !== data[field]) changes[field] = address;
  }
  const main = primaryMediaFields.find(field => field in changes);
  const file = main && writeback.get(data[main] as string);
  if (file) {
    Object.assign(changes, { localFilePath: file.filePath, hash: file.hash });
    if (file.assetId) changes.assetId = file.assetId;
    if (data.mediaUnstored) changes.mediaUnstored = undefined;
  }
  for (const field of ['images', 'otherAudioUrls'] as const) {
    const list = data[field];
    if (!Array.isArray(list)) continue;
    const addresses = mapList(list, address => addressOf(address, writeback) as string);
    if (addresses !== list) changes[field] = addresses;
  }
  // The previous result comes back when the run that is to replace it fails.
  const { previousResult } = data;
  const moved = previousResult && moveIntoFiles(previousResult, writeback);
  if (moved !== previousResult) changes.previousResult = moved;
  const withRecords = mapWorkbenchMedia(data, url => writeback.get(url)?.assetUrl ?? url);
  return withRecords === data && Object.keys(changes).length === 0 ? data : { ...withRecords, ...changes };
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
