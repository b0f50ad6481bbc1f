import type { Point, Size } from '../../geometry/points';
import { clamp } from '../../model/numbers';

export const PREVIEW_ZOOM_MIN = 0.1;
export const PREVIEW_ZOOM_MAX = 32;
export const PREVIEW_ZOOM_STEP = 1.25;

/** Around the picture, so that the handles of a clip that fills it can be reached. */
const MARGIN_PX = 14;

export interface View {
  /** 1 fits the picture into the viewport. */
  zoom: number;
  /** The canvas point in the middle of the viewport. */
  center: Point;
}

/** The picture's box, in pixels of the viewport. */
export interface SceneBox {
  sceneLeft: number;
  sceneTop: number;
  sceneWidth: number;
  sceneHeight: number;
}

export interface ViewSizes {
  canvas: Size;
  viewport: Size;
}

export const canvasCenter = ({ width, height }: Size): Point => ({ x: width / 2, y: height / 2 });

/** Positive even before the viewport is measured. */
export function computeFitScale({ canvas, viewport }: ViewSizes): number {
  const fit = (side: keyof Size) => Math.max(1, viewport[side] - 2 * MARGIN_PX) / canvas[side];
  return Math.min(fit('width'), fit('height'));
}

/** The picture stays centred on an axis on which it fits, and leaves no more than the margin free on the other. */
export function clampPreviewCenter(center: Point, scale: number, { canvas, viewport }: ViewSizes): Point {
  function along(value: number, side: keyof Size) {
    const half = Math.min((viewport[side] / 2 - MARGIN_PX) / scale, canvas[side] / 2);
    return clamp(value, half, canvas[side] - half);
  }
  return { x: along(center.x, 'width'), y: along(center.y, 'height') };
}

/** The view within its limits. */
export function settleView(view: View, sizes: ViewSizes): View {
  const zoom = clamp(view.zoom, PREVIEW_ZOOM_MIN, PREVIEW_ZOOM_MAX);
  return { zoom, center: clampPreviewCenter(view.center, zoom * computeFitScale(sizes), sizes) };
}

export function computeSceneBox(center: Point, scale: number, { canvas, viewport }: ViewSizes): SceneBox {
  return {
    sceneLeft: viewport.width / 2 - center.x * scale,
    sceneTop: viewport.height / 2 - center.y * scale,
    sceneWidth: canvas.width * scale,
    sceneHeight: canvas.height * scale,
  };
}
