import { clamp } from '@/common/numbers';
import { type PixelSize, readImageBlobSize } from '@/storage/media/naturalSize';
import {
  type BitmapOutputJob,
  fitOutputSize,
  type ImageOutputJob,
  type ImagePiece,
  type PixelRect,
} from '@/storage/media/output/imagePlan';
import { rasterizeImage, renderImagePlan } from '@/storage/media/output/renderImagePlan';
import { drawFabricStrips } from '../../fabric/exactDrawing';
import { LONGEST_DISPLAY_SIZE, MAX_DISPLAY_SIZE } from '../constants';
import type { BaseSource } from '../records';
import { isAuxiliary, isBase, type SceneCanvas } from './sceneCanvas';

export interface ExportedImage extends PixelSize {
  blob: Blob;
}

export type Orientation = 'rotate90' | 'flipH' | 'flipV';

interface Scene {
  canvas: SceneCanvas;
  base: BaseSource;
}

/** Beyond 2:1, the shorter side keeps its length. */
function displayEdge({ width, height }: PixelSize): number {
  const ratio = Math.max(width, height) / Math.min(width, height);
  return clamp((MAX_DISPLAY_SIZE / 2) * ratio, MAX_DISPLAY_SIZE, LONGEST_DISPLAY_SIZE);
}

export async function readBaseSource(blob: Blob): Promise<BaseSource> {
  const size = await readImageBlobSize(blob);
  const bitmap = await rasterizeImage(blob, { maxEdge: displayEdge(size) });
  const picture = Object.assign(document.createElement('canvas'), {
    width: bitmap.width,
    height: bitmap.height,
  });
  picture.getContext('2d')?.drawImage(bitmap, 0, 0);
  bitmap.close();
  return { ...size, blob, picture };
}

/** The marks in front of the picture, or those behind it, which a transparent picture doesn't cover. */
function marksOf({ canvas }: Scene, side: 'above' | 'below') {
  const objects = canvas.getObjects();
  const base = objects.findIndex(isBase);
  const marks = side === 'above' ? objects.slice(base + 1) : objects.slice(0, Math.max(0, base));
  return marks.filter(object => !isAuxiliary(object));
}

/**
 * Draws a part of the picture with its marks. The picture is drawn in a worker from the source's own pixels, and only
 * the marks here. `region` is in pixels of the source.
 */
async function renderRegion<Job extends ImageOutputJob | BitmapOutputJob>(
  scene: Scene,
  region: PixelRect,
  size: PixelSize,
  jobFor: (drawing: PixelSize & { pieces: ImagePiece[] }) => Job,
) {
  const { canvas, base } = scene;
  const scale = canvas.sheet.width / base.width;
  const drawn = {
    left: region.x * scale,
    top: region.y * scale,
    width: region.w * scale,
    height: region.h * scale,
  };
  const draw = (marks: object[]) => () =>
    marks.length > 0
      ? drawFabricStrips(canvas, { region: drawn, size, filter: object => marks.includes(object) })
      : undefined;
  const dest = { x: 0, y: 0, w: size.width, h: size.height };
  const behind = base.blob.type === 'image/jpeg' ? [] : marksOf(scene, 'below');
  const ground =
    behind.length > 0 &&
    (await renderImagePlan(base.blob, {
      plan: () => ({ ...size, type: 'image/png', pieces: [] }),
      overlay: draw(behind),
    }));
  return renderImagePlan(base.blob, {
    extraSources: ground ? [ground] : [],
    plan: () =>
      jobFor({
        ...size,
        pieces: [...(ground ? [{ source: 1, dest }] : []), { source: 0, rect: region, dest }],
      }),
    overlay: draw(marksOf(scene, 'above')),
  });
}

/** Cropped and turned pictures are PNGs too: a JPEG would lose a little each time. */
const type = 'image/png';

const asBitmap = <Drawing>(drawing: Drawing) => ({ ...drawing, output: 'bitmap' as const });

const wholeOf = ({ width, height }: PixelSize): PixelRect => ({ x: 0, y: 0, w: width, h: height });

/** Exports the finished picture as PNG, in the source's size or exactly in the wished one. */
export async function exportImage(scene: Scene, wished: PixelSize | null): Promise<ExportedImage> {
  const { base } = scene;
  const { width, height } = fitOutputSize(wished?.width ?? base.width, wished?.height ?? base.height);
  const size = { width, height };
  const isOfSameShape = Math.abs((width * base.height) / base.width - height) <= 1;
  if (isOfSameShape)
    return {
      ...size,
      blob: await renderRegion(scene, wholeOf(base), size, drawing => ({ ...drawing, type })),
    };
  // Marks are scaled together with their picture.
  const scale = Math.max(width / base.width, height / base.height);
  const whole = fitOutputSize(base.width * scale, base.height * scale);
  const flat = await renderRegion(
    scene,
    wholeOf(base),
    { width: whole.width, height: whole.height },
    asBitmap,
  );
  const matrix = { a: width / whole.width, d: height / whole.height };
  return { ...size, blob: await renderImagePlan(flat, { plan: () => ({ ...size, type, matrix }) }) };
}

/** Crops the picture with its marks to the frame. */
export function cropScene(scene: Scene, frame: PixelRect): Promise<Blob> {
  const { canvas, base } = scene;
  const scale = base.width / canvas.sheet.width;
  const x = Math.min(base.width - 1, Math.round(frame.x * scale));
  const y = Math.min(base.height - 1, Math.round(frame.y * scale));
  const w = Math.max(1, Math.min(base.width - x, Math.round(frame.w * scale)));
  const h = Math.max(1, Math.min(base.height - y, Math.round(frame.h * scale)));
  const { width, height } = fitOutputSize(w, h);
  return renderRegion(scene, { x, y, w, h }, { width, height }, drawing => ({ ...drawing, type }));
}

/** Turns the whole picture clockwise or mirrors it, marks included. */
export async function orientScene(scene: Scene, orientation: Orientation): Promise<Blob> {
  const { base } = scene;
  const { width, height } = fitOutputSize(base.width, base.height);
  const flat = await renderRegion(scene, wholeOf(base), { width, height }, asBitmap);
  const plans = {
    rotate90: { width: height, height: width, matrix: { a: 0, b: 1, c: -1, d: 0, e: height } },
    flipH: { width, height, matrix: { a: -1, e: width } },
    flipV: { width, height, matrix: { d: -1, f: height } },
  };
  return renderImagePlan(flat, { plan: () => ({ ...plans[orientation], type }) });
}
