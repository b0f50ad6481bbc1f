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

/**
 * Loads a detector, which takes seconds. Call this when the user is about to need it. A failure is reported by the
 * search itself.
 */
export const prepareDetection = (find: DetectedKind): void => void worker.run({ find }).catch(() => {});

/** Searches each window of a picture for faces, on this device and in a worker. The picture is closed afterwards. */
export async function findFacesIn(picture: ImageBitmap, windows: FractionRect[]): Promise<DetectedFace[][]> {
  return worker.run({ find: 'faces', search: { picture, windows } }, [picture]);
}

/** Finds the objects in a picture. The caller keeps the picture. */
export async function findObjects(owned: ImageBitmap): Promise<DetectedObject[]> {
  const picture = await lendPicture(owned);
  const [found = []] = await worker.run({ find: 'objects', search: { picture, windows: [whole] } }, [
    picture,
  ]);
  return found as DetectedObject[];
}
