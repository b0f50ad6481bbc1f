import { requestNodeFocus } from '@/canvas/model/commands/nodeFocus';
import { fitMediaNodeSize } from '@/canvas/model/mediaSize';
import { placeInView, revealFinished } from '@/canvas/model/placement/placeInView';
import { importFiles } from '@/canvas/view/import/importFiles';
import { contentNode } from '@/canvas/view/results/besideSource';
import { keepDerivedImage } from '@/canvas/view/results/derivedImages';
import type { WindowEvents } from '@/common/windowEvents';
import { updateNodeData } from '@/projects/services';
import type { ExportedImage } from './scene/output';

type EditedSource = Pick<WindowEvents['orvex_open_image_editor'], 'nodeId' | 'sourceTemplateId'>;

/**
 * Puts a finished picture onto the canvas: beside the node that it comes from, else where the user looks. False when it
 * couldn't, which the user has read.
 */
export async function handleSaveEditedImage(
  { blob, width, height }: ExportedImage,
  fileName: string,
  { nodeId, sourceTemplateId }: EditedSource,
): Promise<boolean> {
  const size = fitMediaNodeSize(width, height);
  const source = contentNode(nodeId);
  if (source) {
    const name = fileName === source.data.name ? undefined : fileName;
    return keepDerivedImage({
      sourceNodeId: source.id,
      image: blob,
      suffix: '编辑',
      feature: '图片编辑',
      baseName: fileName || 'edited',
      size,
      ...(name && { data: { name } }),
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
