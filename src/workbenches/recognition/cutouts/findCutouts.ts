import { holdWorker } from '@/common/heldWorker';
import type { Cutout, CutoutRequest } from './records';

const worker = holdWorker<CutoutRequest, Cutout[]>(
  () => new Worker(new URL('./cutouts.worker.ts', import.meta.url), { type: 'module' }),
);

/** Cuts out what a prompt may mean, on this device and off the page's thread. The picture stays with its owner. */
export async function findCutouts(request: CutoutRequest): Promise<Cutout[]> {
  // Two bitmaps can share their pixels. Sent as it is, the picture would be copied on the page's thread.
  const picture = await createImageBitmap(request.picture);
  return worker.run({ ...request, picture }, [picture]);
}

/** The library takes seconds to load: call it when the user is about to select something. */
export const prepareCutouts = (): void => worker.wake();
