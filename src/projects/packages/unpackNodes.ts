import { listPrimaryUrls } from '@/canvas/model/nodeMedia';
import type { CanvasNode, CanvasNodeData } from '@/canvas/model/records';
import type { ImportedAssets } from './importAssets';
import { mapMediaUrls } from './nodeMedia';

/** A node's file fields name its own medium on this device, not on the one where it was packed. */
function restoreNodeFileFields(
  packed: CanvasNodeData,
  { localFilePath: _path, assetId: _id, hash: _hash, ...data }: CanvasNodeData,
  imported: ImportedAssets,
): CanvasNodeData {
  const [file] = listPrimaryUrls(packed).flatMap(url => imported.get(url) ?? []);
  return file ? { ...data, localFilePath: file.filePath, assetId: file.assetId, hash: file.hash } : data;
}

/** The node with the packed media as files of this device. */
export function unpackNode(node: CanvasNode, imported: ImportedAssets): CanvasNode {
  if (node.type === 'group' || !node.data) return node;
  const data = mapMediaUrls(node.data, url => imported.get(url)?.assetUrl ?? url);
  return { ...node, data: restoreNodeFileFields(node.data, data, imported) };
}
