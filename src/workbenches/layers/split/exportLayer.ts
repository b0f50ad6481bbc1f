/*
 * Draws one layer of a node's stack into a stored picture and places it on the canvas beside that
 * node, as an image node that is already finished. The layer is looked up before the first await,
 * and the project is checked again after the last one, so that nothing lands in a project that was
 * opened meanwhile.
 */
import { buildAutoName } from '@/canvas/model/commands/autoName';
import { createNewNodeId } from '@/canvas/model/commands/ids';
import { fitMediaNodeSize } from '@/canvas/model/mediaSize';
import { addBesideSource, autoNameFrom, contentNode } from '@/canvas/view/results/besideSource';
import { madeFrom } from '@/canvas/view/results/derivedImages';
import { measureNodeImage } from '@/generation/results/mediaUrls';
import { toast } from '@/kit/dialogs/toast';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { storePicture } from '../../pictureRuns/pictures';
import { layerStackOf } from '../stack/changeLayers';
import { drawOneLayer } from '../stack/drawStack';
import { findLayer } from '../stack/stack';

/** Puts one layer beside its node, as a picture of its own. */
export async function exportLayerToCanvas({ nodeId, layerId }: { nodeId: string; layerId: string }) {
  const stack = layerStackOf(nodeId);
  const layer = stack && findLayer(stack, layerId);
  // A layer whose picture couldn't be fetched has an empty image, so it is turned down like a
  // missing one.
  if (!layer?.image) {
    toast.error('图层已不存在，请刷新后重试');
    return;
  }
  const projectId = currentProject()?.id;
  const image = await storePicture(await drawOneLayer(layer));
  const { width, height } = await measureNodeImage(image);
  if (leftOriginProject(projectId)) return;
  // The id is made first because madeFrom and the options must get the same one.
  const id = createNewNodeId();
  const node = contentNode(nodeId);
  const data = {
    mode: 'IMAGE' as const,
    ...madeFrom(node ? [node] : [], { image }, id),
    status: 'success' as const,
    prompt: layer.name || '导出图层',
    autoName: layer.name.trim()
      ? buildAutoName({ feature: '图层', source: layer.name })
      : autoNameFrom('图层', node),
  };
  const options = { feature: '图层', id, size: fitMediaNodeSize(width, height) };
  if (addBesideSource(nodeId, data, options)) toast.success(`已导出「${layer.name || '图层'}」到画布`);
}
