import { holdWorker } from '@/common/heldWorker';
import type { FractionRect } from '@/storage/media/pixels/geometry';
import { lendPicture } from '@/storage/media/pixels/lentPicture';
import type {
  DetectedFace,
  DetectedKind,
  DetectedObject,
  DetectionRequest,
  DetectionResult,
} from './detection';

const worker = holdWorker<DetectionRequest, DetectionResult>(
  () => new Worker(new URL('./detection.worker.ts', import.meta.url), { type: 'module' }),
);

const whole: FractionRect = { left: 0, top: 0, width: 1, height: 1 };

/** It takes seconds to load: call this when the user is about to need it. Whoever searches hears of a failure. */
export const prepareDetection = (find: DetectedKind): void => void worker.run({ find }).catch(() => {});

/** Searches each window of a picture on this device, off the page's thread. The picture is used up. */
export async function findFacesIn(picture: ImageBitmap, windows: FractionRect[]): Promise<DetectedFace[][]> {
  return worker.run({ find: 'faces', search: { picture, windows } }, [picture]);
}

/** What stands in a picture, which stays with its owner. */
export async function findObjects(owned: ImageBitmap): Promise<DetectedObject[]> {
  const picture = await lendPicture(owned);
  const [found = []] = await worker.run({ find: 'objects', search: { picture, windows: [whole] } }, [
    picture,
  ]);
  return found as DetectedObject[];
}
