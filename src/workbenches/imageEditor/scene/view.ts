import type { Point } from '@/canvas/model/records';
import type { PixelSize } from '@/storage/media/naturalSize';
import type { SceneCanvas } from './sceneCanvas';

/** The margin around the picture, for the handles of objects that fill it. */
const margin = 28;

export interface SceneView {
  zoom: number;
  /** The place of the sheet's corner on the stage. */
  x: number;
  y: number;
}

const between = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));

/** Places one side of the sheet: centred, or where the user has moved it if it is longer than the stage. */
function place(stage: number, side: number, wished: number): number {
  const start =
    side + 2 * margin <= stage ? (stage - side) / 2 : between(wished, stage - side - margin, margin);
  return Math.round(start);
}

export function viewOf(stage: PixelSize, sheet: PixelSize, mode: 'fit' | 'x2', centre?: Point): SceneView {
  const room = (side: number) => Math.max(1, side - 2 * margin);
  const fit = Math.min(1, room(stage.width) / sheet.width, room(stage.height) / sheet.height);
  const zoom = mode === 'fit' ? fit : 2;
  const { x, y } = centre ?? { x: sheet.width / 2, y: sheet.height / 2 };
  return {
    zoom,
    x: place(stage.width, sheet.width * zoom, stage.width / 2 - x * zoom),
    y: place(stage.height, sheet.height * zoom, stage.height / 2 - y * zoom),
  };
}

/** The point of the sheet that lies in the middle of the stage. */
export function centreOfView(canvas: SceneCanvas): Point {
  const [zoom, , , , x, y] = canvas.viewportTransform;
  return { x: (canvas.width / 2 - x) / zoom, y: (canvas.height / 2 - y) / zoom };
}
