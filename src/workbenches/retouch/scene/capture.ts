import { renderImagePlan } from '@/storage/media/output/renderImagePlan';
import { drawFabricStrips } from '../../fabric/exactDrawing';
import { buildArrowInstructions } from '../../imageTools/jobs/marks';
import { maxPictureBytes } from '../../imageTools/jobs/pictures';
import type { Rect, Shot } from '../records';
import type { SceneCore } from './core';
import { computeOutputCrop, contains, exportScale, intersectUnion } from './geometry';
import { extractAnnotations } from './marks';
import { boxOf, isFrameBox, isImageObject, isMarkupObject } from './objects';

export const tooLargeText = '截取的范围过大，请缩小选区后重试';

type CaptureCore = Pick<SceneCore, 'canvas' | 'fabric' | 'pool' | 'base'>;

/** A part of the canvas as a picture, in the photo's own resolution. */
async function capture({ canvas, pool, base }: CaptureCore, region: Rect, { marks }: { marks: boolean }) {
  const photo = base();
  if (!photo) throw new Error('画布上没有照片');
  const scale = exportScale(pool.scaleOf(photo), region);
  const size = {
    width: Math.max(1, Math.round(region.width * scale)),
    height: Math.max(1, Math.round(region.height * scale)),
  };
  const filter = (object: Parameters<typeof isFrameBox>[0]) =>
    !isFrameBox(object) && (marks || !isMarkupObject(object));
  const draw = async (type: string) =>
    renderImagePlan(await createImageBitmap(new ImageData(1, 1)), {
      plan: () => ({ ...size, type, quality: 0.92, background: '#ffffff', pieces: [] }),
      overlay: () =>
        drawFabricStrips(canvas, {
          region,
          size,
          filter: object => filter(object as Parameters<typeof filter>[0]),
        }),
    });
  const lossless = await draw('image/png');
  // A whole camera photo can be too much as a PNG.
  const picture = lossless.size > maxPictureBytes ? await draw('image/jpeg') : lossless;
  if (picture.size > maxPictureBytes) throw new Error(tooLargeText);
  return picture;
}

/** All that is sent of a region: with marks, without them, and the photo alone where the region reaches beyond it. */
export async function takeShot(core: CaptureCore, region: Rect): Promise<Shot> {
  const objects = core.canvas.getObjects();
  const pictures = objects.filter(object => isImageObject(object)).map(boxOf);
  const hasMarkup = objects.some(isMarkupObject);
  const photo = computeOutputCrop(pictures, region) && intersectUnion(pictures, region);
  // One after the other: each holds the page for a moment.
  const screenshot = await capture(core, region, { marks: true });
  const screenshotClean = hasMarkup ? await capture(core, region, { marks: false }) : undefined;
  const screenshotPhoto = photo && (await capture(core, photo, { marks: false }));

  const sent = photo ?? region;
  const { texts, arrows } = extractAnnotations(core.fabric, objects);
  const onSent = ({ x, y }: { x: number; y: number }) => ({ x: x - sent.left, y: y - sent.top });
  const instructions = buildArrowInstructions(
    texts
      .filter(({ center }) => contains(region, center))
      .map(text => ({ ...text, center: onSent(text.center) })),
    arrows.map(arrow => ({ ...arrow, tail: onSent(arrow.tail), tip: onSent(arrow.tip) })),
    sent,
  );
  return {
    screenshot,
    ...(screenshotClean && { screenshotClean }),
    ...(screenshotPhoto && { screenshotPhoto }),
    ...(instructions.length > 0 && { instructions }),
  };
}
