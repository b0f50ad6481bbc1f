/*
 * Slices one picture per worker: it sends a batch, then waits for `next` before cropping more, and
 * ends with `done` or `fatal`.
 */
import { errorMessage } from '@/common/errors';
import { cropInBatches, type SliceWorkerMessage, type SliceWorkerRequest } from './cropCells';

const send = (message: SliceWorkerMessage) => postMessage(message);

let goOn = () => {};

addEventListener('message', async ({ data }: MessageEvent<SliceWorkerRequest>) => {
  if ('next' in data) return goOn();
  // `send` returns nothing, so a failed decode leaves `bitmap` undefined.
  const bitmap = await createImageBitmap(data.blob).catch(error => send({ fatal: errorMessage(error) }));
  if (!bitmap) return;
  await cropInBatches(bitmap, data.cells, data.thumbnailMax, batch => {
    // The answer can't arrive before `goOn` is set, as both happen in one turn.
    send({ batch });
    return new Promise(resolve => {
      goOn = resolve;
    });
  });
  bitmap.close();
  send({ done: true });
});
