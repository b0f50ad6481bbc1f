import { buildAutoName } from '@/canvas/model/commands/autoName';
import { fitMediaNodeSize } from '@/canvas/model/mediaSize';
import { tagOriginalityChannel } from '@/canvas/model/originality/nodeOriginality';
import { placeInView } from '@/canvas/model/placement/placeInView';
import { contentNode } from '@/canvas/view/results/besideSource';
import { createDerivedNode } from '@/canvas/view/results/createDerivedNode';
import { keepDerivedImage } from '@/canvas/view/results/derivedImages';
import { currentProject } from '@/projects/open/openProject';
import { readImageBlobSize } from '@/storage/media/naturalSize';
import type { CollagePicture } from './records';

const name = '拼图';

/**
 * Puts the collage onto the canvas: beside its pictures, else in the middle of the view. Answers false when that fails.
 */
export async function saveCollage(image: Blob, pictures: readonly CollagePicture[]): Promise<boolean> {
  const { width, height } = await readImageBlobSize(image);
  const size = fitMediaNodeSize(width, height);
  const lineageSourceIds = pictures.flatMap(({ nodeId }) => contentNode(nodeId)?.id ?? []);
  const [sourceNodeId] = lineageSourceIds;
  if (sourceNodeId) {
    const names = { suffix: name, feature: name, baseName: name };
    return keepDerivedImage({ sourceNodeId, lineageSourceIds, image, size, ...names });
  }
  return createDerivedNode({
    image,
    sources: [],
    // The node will grow to this size with its picture.
    position: placeInView({ block: size }),
    data: { mode: 'IMAGE', label: name, autoName: buildAutoName({ feature: name }) },
    persist: { projectId: currentProject()?.id ?? '', baseName: name },
    finalize: saved => tagOriginalityChannel('local-edit', { ...saved, status: 'success' }),
  });
}
