/*
 * Cuts rectangles out of a picture and encodes each as a full PNG and a small JPEG.
 * `cropInBatches` does this for a list, turning a cell's failure into a message that carries its
 * index, so the receiver can match results to cells. The message types describe the talk between a
 * page and a worker that goes batch by batch.
 */
import { errorMessage } from '@/common/errors';
import { fitOutputSize, type PixelRect } from '../output/imagePlan';

export interface IndexedCell {
  index: number;
  rect: PixelRect;
}

export type CroppedCell = { index: number } & ({ image: Blob; thumbnail: Blob } | { message: string });

export type SliceWorkerRequest = { blob: Blob; cells: IndexedCell[]; thumbnailMax: number } | { next: true };

export type SliceWorkerMessage = { batch: CroppedCell[] } | { fatal: string } | { done: true };

const batchSize = 4;

function contextOf(canvas: OffscreenCanvas) {
  const context = canvas.getContext('2d');
  if (!context) throw new Error('Unable to create canvas context.');
  context.imageSmoothingQuality = 'high';
  return context;
}

export async function cropToBlobs(
  source: CanvasImageSource,
  { x, y, w, h }: PixelRect,
  thumbnailMax: number,
) {
  const { width, height } = fitOutputSize(w, h, thumbnailMax);
  const [full, small] = [new OffscreenCanvas(w, h), new OffscreenCanvas(width, height)];
  try {
    contextOf(full).drawImage(source, x, y, w, h, 0, 0, w, h);
    // JPEG has no transparency, and clear parts would turn black without the white ground.
    const onWhite = Object.assign(contextOf(small), { fillStyle: 'white' });
    onWhite.fillRect(0, 0, width, height);
    onWhite.drawImage(full, 0, 0, width, height);
    const [image, thumbnail] = await Promise.all([
      full.convertToBlob({ type: 'image/png' }),
      small.convertToBlob({ type: 'image/jpeg', quality: 0.9 }),
    ]);
    return { image, thumbnail };
  } finally {
    // The canvases' memory would otherwise wait for the collector.
    for (const canvas of [full, small]) Object.assign(canvas, { width: 0, height: 0 });
  }
}

/** A few cells at a time. The next ones wait until `take` is done, so memory holds one batch. */
export async function cropInBatches(
  source: CanvasImageSource,
  cells: readonly IndexedCell[],
  thumbnailMax: number,
  take: (batch: CroppedCell[]) => Promise<void>,
): Promise<void> {
  // A failed cell resolves with its message, since a rejection would make `Promise.all` drop the
  // whole batch.
  const crop = ({ index, rect }: IndexedCell): Promise<CroppedCell> =>
    cropToBlobs(source, rect, thumbnailMax).then(
      blobs => ({ index, ...blobs }),
      error => ({ index, message: errorMessage(error) }),
    );
  // Nine cells go out as four, four and one. No cells means that `take` is never called.
  for (let start = 0; start < cells.length; start += batchSize) {
    await take(await Promise.all(cells.slice(start, start + batchSize).map(crop)));
  }
}
