import type { FractionRect } from '@/storage/media/pixels/geometry';
import type { DetectedFace, DetectedObject, DetectionRequest, DetectionResult } from './detection';
import { holdWorker } from './heldWorker';

const worker = holdWorker<DetectionRequest, DetectionResult>(
  () => new Worker(new URL('./detection.worker.ts', import.meta.url), { type: 'module' }),
);

const whole: FractionRect = { left: 0, top: 0, width: 1, height: 1 };

/** Searches each window of a picture on this device, off the page's thread. The picture is used up. */
export async function findFacesIn(picture: ImageBitmap, windows: FractionRect[]): Promise<DetectedFace[][]> {
  return worker.run({ find: 'faces', picture, windows }, [picture]);
}

/** What stands in a picture, which is used up. */
export async function findObjects(picture: ImageBitmap): Promise<DetectedObject[]> {
  const [found = []] = await worker.run({ find: 'objects', picture, windows: [whole] }, [picture]);
  return found as DetectedObject[];
}
