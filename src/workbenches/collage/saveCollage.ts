import { requestNodeFocus } from '@/canvas/model/commands/nodeFocus';
import { fitMediaNodeSize } from '@/canvas/model/mediaSize';
import { openDocument } from '@/canvas/model/openDocument';
import { placeInView } from '@/canvas/model/placement/placeInView';
import { importFiles } from '@/canvas/view/import/importFiles';
import { addDerivedImageResult } from '@/canvas/view/results/derivedImages';
import { readImageBlobSize } from '@/storage/media/naturalSize';
import type { CollagePicture } from './records';

/** Puts the finished collage onto the canvas: beside its pictures, else where the user looks. */
export async function saveCollage(image: Blob, pictures: readonly CollagePicture[]): Promise<void> {
  const { width, height } = await readImageBlobSize(image);
  const size = fitMediaNodeSize(width, height);
  const lineageSourceIds = pictures.flatMap(({ nodeId }) => openDocument.node(nodeId ?? '')?.id ?? []);
  const [sourceNodeId] = lineageSourceIds;
  if (sourceNodeId) {
    const names = { suffix: '拼图', feature: '拼图', baseName: '拼图' };
    addDerivedImageResult({ sourceNodeId, lineageSourceIds, image, size, ...names });
    return;
  }
  const point = placeInView({ nodes: openDocument.nodes, block: size });
  const [id] = await importFiles([new File([image], '拼图.png', { type: image.type })], { point });
  if (id) requestNodeFocus(id, { select: true });
}
