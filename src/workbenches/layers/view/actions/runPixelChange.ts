import { runWorkerJob } from '@/common/workerJob';
import type { RgbaPixels } from '@/storage/media/pixels/masks';
import type { PixelChangeRequest } from './pixelChange.worker';
import type { PixelChange } from './pixelChanges';

const startWorker = () => new Worker(new URL('./pixelChange.worker.ts', import.meta.url), { type: 'module' });

/**
 * Changes pixels in a worker and answers a PNG. The pixels are copied and stay usable, unless the caller gives them
 * away.
 */
export const runPixelChange = (
  pixels: RgbaPixels,
  change: PixelChange,
  { givesAway = false, signal }: { givesAway?: boolean; signal?: AbortSignal } = {},
): Promise<Blob> =>
  runWorkerJob<PixelChangeRequest, Blob>(
    startWorker,
    { pixels, change },
    { transfer: givesAway ? [pixels.data.buffer] : [], signal, timeoutMs: 60_000 },
  );
