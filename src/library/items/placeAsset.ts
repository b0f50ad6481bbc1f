import type { RealPersonAsset } from '@/account/realPerson/realPersonApi';
import { newNodeSize, onNodeDrop } from '@/canvas/model/commands/addNodes';
import { selectNodes } from '@/canvas/model/commands/selectNodes';
import { originalityAtCreation, tagOriginalityChannel } from '@/canvas/model/originality/nodeOriginality';
import { placeInView } from '@/canvas/model/placement/placeInView';
import type { CanvasNodeData } from '@/canvas/model/records';
import { sendWindowEvent } from '@/common/windowEvents';
import type { LibraryItem } from '@/storage/library/records';
import { takePendingImagePick } from './imagePick';

/** The node that the canvas makes of an item. */
export function nodeDataOfAsset({
  id,
  type,
  url,
  name,
  prompt,
  sourceTemplateId,
}: LibraryItem): CanvasNodeData {
  const origin = {
    apiModel: 'Asset',
    ...(sourceTemplateId && { fromTemplate: true, templateId: sourceTemplateId }),
  };
  // Without its mode a text would be an empty node.
  if (type === 'text') return { ...origin, mode: 'TEXT', prompt, name };
  return originalityAtCreation({ ...origin, [type]: url, prompt, autoName: name }, id);
}

function place(data: CanvasNodeData): void {
  const position = placeInView({ block: newNodeSize });
  const id = onNodeDrop('UNIVERSAL', position, data);
  if (id) selectNodes([id]);
}

/** A picture goes to the tool that asked for one, if any did. */
export function handleAddAssetToCanvas(item: LibraryItem): void {
  const pick = takePendingImagePick();
  if (pick && item.type === 'image')
    sendWindowEvent('orvex_element_edit_reference', { ...pick, image: item.url });
  else place(nodeDataOfAsset(item));
}

export function handleAddRealPersonAssetToCanvas(asset: RealPersonAsset): void {
  const meta = {
    source: 'realPerson',
    groupId: asset.group_id,
    assetId: asset.id,
    artistName: asset.artist_name,
    realPersonAssetUrl: asset.asset_url,
  };
  place(tagOriginalityChannel('asset-library', { image: asset.source_url, meta }));
}
