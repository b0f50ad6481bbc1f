import { requestNodeFocus } from '@/canvas/model/commands/nodeFocus';
import { fitMediaNodeSize } from '@/canvas/model/mediaSize';
import { validateAssetName } from '@/canvas/model/mentions/assetName';
import { placeInView, revealFinished } from '@/canvas/model/placement/placeInView';
import { importFiles } from '@/canvas/view/import/importFiles';
import { contentNode } from '@/canvas/view/results/besideSource';
import { keepDerivedImage } from '@/canvas/view/results/derivedImages';
import type { WindowEvents } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import { refuseTakenName } from '@/projects/nodePatches';
import { updateNodeData } from '@/projects/services';
import type { ExportedImage } from './scene/output';

type EditedSource = Pick<WindowEvents['orvex_open_image_editor'], 'nodeId' | 'sourceTemplateId'>;

/** Checks a name that the user has typed for a result. Nothing when it is refused, which he is told. */
export function checkResultName(typed: string): string | undefined {
  const verdict = validateAssetName(typed);
  if (!verdict.ok) toast.warning(verdict.error);
  return verdict.ok && verdict.name && !refuseTakenName(verdict.name) ? verdict.name : undefined;
}

/**
 * Puts a finished picture onto the canvas: beside its source node, else in the middle of the view. Answers false when
 * that fails, which the user is told. Without a name of the user's own, the node is named after its source.
 */
export async function handleSaveEditedImage(
  { blob, width, height }: ExportedImage,
  { fileName, ownName }: { fileName: string; ownName?: string },
  { nodeId, sourceTemplateId }: EditedSource,
): Promise<boolean> {
  const size = fitMediaNodeSize(width, height);
  const source = contentNode(nodeId);
  if (source) {
    return keepDerivedImage({
      sourceNodeId: source.id,
      image: blob,
      suffix: '编辑',
      feature: '图片编辑',
      baseName: fileName || 'edited',
      size,
      ...(ownName && { data: { name: ownName } }),
    });
  }
  const file = new File([blob], `${fileName.replace(/\.\w{2,5}$/, '')}.png`, { type: blob.type });
  const point = placeInView({ block: size });
  const [id] = await importFiles([file], { point });
  if (!id) return false;
  if (sourceTemplateId) updateNodeData(id, { fromTemplate: true, templateId: sourceTemplateId });
  requestNodeFocus(id, { select: true });
  revealFinished(id);
  return true;
}
