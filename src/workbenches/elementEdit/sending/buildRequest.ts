import { runWorkerJob } from '@/common/workerJob';
import { lendPicture } from '@/storage/media/pixels/lentPicture';
import type { Mask } from '@/storage/media/pixels/masks';
import type { ElementEditRequest } from '../../pictureRuns/records';
import type { ElementEditItem } from '../items';
import type { EditPictureRequest } from './editPicture.worker';
import { boxLabels, buildAnnotatedEditPrompt } from './prompts';

const startWorker = () => new Worker(new URL('./editPicture.worker.ts', import.meta.url), { type: 'module' });

const boxesOf = ({ action, bbox, target = bbox }: ElementEditItem, index: number) =>
  action === 'modify'
    ? [{ rect: bbox, label: boxLabels.modified(index + 1) }]
    : [
        { rect: bbox, label: boxLabels.from(index + 1) },
        { rect: target, label: boxLabels.to(index + 1) },
      ];

interface EditOrder {
  nodeId: string;
  modelId: string;
  items: readonly ElementEditItem[];
  /** The picture. The caller keeps and closes it. */
  picture: ImageBitmap;
  maskOf(item: ElementEditItem): Mask;
}

/** Makes one request of all items. */
export async function buildElementEditRequest(order: EditOrder): Promise<ElementEditRequest> {
  const { nodeId, modelId, items, picture, maskOf } = order;
  const { prompt, referenceImages } = buildAnnotatedEditPrompt(items);
  const moves = items.flatMap(item =>
    item.action === 'move' && item.target ? [{ mask: maskOf(item), target: item.target }] : [],
  );
  const lent = await lendPicture(picture);
  const inputImage = await runWorkerJob<EditPictureRequest, Blob>(
    startWorker,
    { picture: lent, moves, boxes: items.flatMap(boxesOf) },
    { transfer: [lent] },
  );
  return { nodeId, modelId, prompt, inputImage, extraImages: referenceImages };
}
