import type { FabricImage, FabricObject } from 'fabric';
import { renderImagePlan } from '@/storage/media/output/renderImagePlan';
import { drawFabricStrips } from '../../fabric/exactDrawing';
import { buildArrowInstructions } from '../../pictureRuns/marks';
import { maxPictureBytes } from '../../pictureRuns/pictures';
import type { Rect, Shot } from '../records';
import type { SceneCore } from './core';
import { computeOutputCrop, contains, exportScale, holds, intersect, intersectUnion } from './geometry';
import { extractAnnotations } from './marks';
import { boxOf, draftNodeIdOf, isFrameBox, isImageObject, isMarkupObject } from './objects';

export const tooLargeText = '截取的范围过大，请缩小选区后重试';

type CaptureCore = Pick<SceneCore, 'canvas' | 'fabric' | 'pool' | 'base'>;

/**
 * Converts between places on the canvas and pixels of the photo's file. The file's pixels stay valid when the photo is
 * moved or cropped.
 */
export function photoGrid({ pool, base }: Pick<SceneCore, 'pool' | 'base'>) {
  const photo = base();
  const file = photo && pool.sourceOf(photo)?.box;
  if (!photo || !file) throw new Error('画布上没有照片');
  const { left, top, width } = boxOf(photo);
  const unit = width / file.w;
  const [x, y] = [left - file.x * unit, top - file.y * unit];
  return {
    toFile: (at: Rect): Rect => ({
      left: (at.left - x) / unit,
      top: (at.top - y) / unit,
      width: at.width / unit,
      height: at.height / unit,
    }),
    toCanvas: (at: Rect): Rect => ({
      left: at.left * unit + x,
      top: at.top * unit + y,
      width: at.width * unit,
      height: at.height * unit,
    }),
  };
}

/** A picture as a piece of the capture, drawn from its file. Nothing when the picture was distorted. */
function pieceOf(image: FabricImage, { pool }: CaptureCore, region: Rect, scale: number) {
  const { left, top, width, height } = boxOf(image);
  const pixels = pool.pixelsOf(image, width * scale);
  if (!pixels || Math.abs((width * pixels.part.h) / (height * pixels.part.w) - 1) > 0.01) return undefined;
  const [x, y] = [(left - region.left) * scale, (top - region.top) * scale];
  return { ...pixels, dest: { x, y, w: width * scale, h: height * scale } };
}

/** Whether only a strip of an earlier result lies in the region. The model would take that for a part of the photo. */
const isCutResult = (object: FabricObject, region: Rect) =>
  draftNodeIdOf(object) !== undefined && !holds(region, boxOf(object));

/**
 * Captures a part of the canvas in the photo's own resolution. A worker draws the photo; only the objects over it are
 * drawn on the page.
 */
async function capture(core: CaptureCore, region: Rect, { marks }: { marks: boolean }): Promise<Blob> {
  const { canvas, pool, base } = core;
  const photo = base();
  if (!photo) throw new Error('画布上没有照片');
  const scale = exportScale(pool.scaleOf(photo), region);
  const size = {
    width: Math.max(1, Math.round(region.width * scale)),
    height: Math.max(1, Math.round(region.height * scale)),
  };
  const shown = canvas
    .getObjects()
    .filter(object => !isFrameBox(object) && (marks || !isMarkupObject(object)))
    .filter(object => intersect(boxOf(object), region) && !isCutResult(object, region));
  const pictures: NonNullable<ReturnType<typeof pieceOf>>[] = [];
  for (const object of shown) {
    const piece = isImageObject(object) && pieceOf(object, core, region, scale);
    if (!piece) break;
    pictures.push(piece);
  }
  const above = shown.slice(pictures.length);
  const lossless = await renderImagePlan(await createImageBitmap(new ImageData(1, 1)), {
    extraSources: pictures.map(({ file }) => file),
    plan: () => ({
      ...size,
      type: 'image/png',
      background: '#ffffff',
      pieces: pictures.map(({ part: rect, dest }, at) => ({ source: at + 1, rect, dest })),
    }),
    overlay: () =>
      above.length > 0
        ? drawFabricStrips(canvas, { region, size, filter: object => above.includes(object as FabricObject) })
        : undefined,
  });
  if (lossless.size <= maxPictureBytes) return lossless;
  // A whole camera photo can be too large as a PNG.
  const picture = await renderImagePlan(lossless, {
    plan: () => ({ ...size, type: 'image/jpeg', quality: 0.92 }),
  });
  if (picture.size > maxPictureBytes) throw new Error(tooLargeText);
  return picture;
}

/**
 * Captures a region in all versions that are sent: with marks, without them, and the photo alone if the region reaches
 * beyond it.
 */
export async function takeShot(
  core: CaptureCore,
  region: Rect,
  onPreview: (screenshot: Blob) => void,
): Promise<Shot> {
  // What lies elsewhere on the canvas isn't seen: the model mustn't look for it.
  const objects = core.canvas.getObjects().filter(object => intersect(boxOf(object), region));
  const pictures = objects.filter(object => isImageObject(object) && !isCutResult(object, region)).map(boxOf);
  const hasMarkup = objects.some(isMarkupObject);
  const photo = computeOutputCrop(pictures, region) && intersectUnion(pictures, region);
  const marked = capture(core, region, { marks: true });
  marked.then(onPreview, () => {});
  const [screenshot, screenshotClean, screenshotPhoto] = await Promise.all([
    marked,
    hasMarkup ? capture(core, region, { marks: false }) : undefined,
    photo && capture(core, photo, { marks: false }),
  ]);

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
