import { holdWorker } from '@/common/heldWorker';
import { lendPicture } from '@/storage/media/pixels/lentPicture';
import type { Cutout, CutoutRequest, SentCutoutRequest } from './records';

const worker = holdWorker<SentCutoutRequest, Cutout[]>(
  () => new Worker(new URL('./cutouts.worker.ts', import.meta.url), { type: 'module' }),
);

/** Finds the elements that a prompt may mean, on this device and in a worker. The caller keeps the picture. */
export async function findCutouts(request: CutoutRequest): Promise<Cutout[]> {
  const picture = await lendPicture(request.picture);
  return worker.run({ ...request, picture }, [picture]);
}

/** Loads the library, which takes seconds. Call this when the user is about to select something. */
export const prepareCutouts = (): void => worker.wake();
