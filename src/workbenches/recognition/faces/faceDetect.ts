import { createLog } from '@/common/log';
import { rasterizeImage } from '@/storage/media/output/renderImagePlan';
import { findFacesIn } from '../detect';
import { type FaceBox, faceWindows, mergeFaces } from './faceBoxes';

const log = createLog('faceDetect');

export type FaceDetectionResult =
  { status: 'ok'; faces: FaceBox[] } | { status: 'empty' } | { status: 'unavailable'; reason: string };

/** The faces of a picture, the largest first. Found on this device, off the page's thread; never fails. */
export async function faceDetect(source: string | Blob): Promise<FaceDetectionResult> {
  try {
    const picture = await rasterizeImage(source, { maxEdge: 4096 });
    const faces = mergeFaces(await findFacesIn(picture, faceWindows));
    return faces.length ? { status: 'ok', faces } : { status: 'empty' };
  } catch (error) {
    log.warn('检测失败，已降级为手动框选：', error);
    return { status: 'unavailable', reason: '人脸检测执行失败' };
  }
}
