import { holdWorker } from '@/common/heldWorker';
import { lendPicture } from '@/storage/media/pixels/lentPicture';
import type { Cutout, CutoutRequest, SentCutoutRequest } from './records';

const worker = holdWorker<SentCutoutRequest, Cutout[]>(
  () => new Worker(new URL('./cutouts.worker.ts', import.meta.url), { type: 'module' }),
);

/** Cuts out what a prompt may mean, on this device and off the page's thread. The picture stays with its owner. */
export async function findCutouts(request: CutoutRequest): Promise<Cutout[]> {
  const picture = await lendPicture(request.picture);
  return worker.run({ ...request, picture }, [picture]);
}

/** The library takes seconds to load: call it when the user is about to select something. */
export const prepareCutouts = (): void => worker.wake();
