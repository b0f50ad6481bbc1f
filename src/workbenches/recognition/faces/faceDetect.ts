import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { rasterizeImage } from '@/storage/media/output/renderImagePlan';
import { findFacesIn, prepareDetection } from '../detect';
import { notLoaded, searchEdge } from '../detection';
import { type FaceBox, faceWindows, mergeFaces, tileSide } from './faceBoxes';

const log = createLog('faceDetect');

export type FaceDetectionResult =
  { status: 'ok'; faces: FaceBox[] } | { status: 'empty' } | { status: 'unavailable'; reason: string };

/**
 * Whether the detector couldn't be loaded. It isn't tried again until the page is reloaded, so that nobody waits for
 * the same failure twice.
 */
let isMissing = false;
const missing = { status: 'unavailable', reason: '本机人脸检测能力未能加载' } as const;

/** Finds the faces of a picture, the largest first, on this device and in a worker. Never fails. */
export async function faceDetect(source: string | Blob): Promise<FaceDetectionResult> {
  if (isMissing) return missing;
  prepareDetection('faces');
  try {
    // At this size, each tile has the detector's own size.
    const picture = await rasterizeImage(source, { maxEdge: searchEdge / tileSide });
    const faces = mergeFaces(await findFacesIn(picture, faceWindows));
    return faces.length ? { status: 'ok', faces } : { status: 'empty' };
  } catch (error) {
    isMissing = errorMessage(error).includes(notLoaded);
    if (isMissing) {
      log.warn('人脸检测能力加载失败，已降级为手动框选：', error);
      return missing;
    }
    log.warn('检测失败，已降级为手动框选：', error);
    return { status: 'unavailable', reason: '人脸检测执行失败' };
  }
}
