/*
 * Draws name tags onto a finished picture's 2D canvas. Each label's world position is projected
 * with the capturing camera, turned into canvas pixels and painted as a rounded box with centred
 * text. The camera's matrices must be up to date, since projecting reads them as they are.
 */
import { type PerspectiveCamera, Vector3 } from 'three';
import { farthestFirst, labelScale, type SceneLabel } from '../objects/sceneLabels';
import { themeTriplet } from '../themeValue';

const textSize = 12;
const sideMargin = 10;
const boxHeight = 24;

interface LabelOptions {
  camera: PerspectiveCamera;
  /** The number of picture pixels for each pixel of the screen. */
  scale: number;
  labels: readonly SceneLabel[];
}

/** Paints the names over the characters, as the live view shows them. */
export function paintCaptureLabels(
  context: CanvasRenderingContext2D,
  { camera, scale, labels }: LabelOptions,
): void {
  const { width, height } = context.canvas;
  const color = (name: string, fallback: string, alpha: number) =>
    `rgba(${themeTriplet(name, fallback).join(', ')}, ${alpha})`;
  const [surface, ink] = [
    color('--surface-1-rgb', '26 26 26', 0.92),
    color('--text-1-rgb', '255 255 255', 1),
  ];
  Object.assign(context, { textAlign: 'center', textBaseline: 'middle' });
  // Nearer names are painted last, so they cover those behind them.
  for (const { text, worldPosition, distance } of farthestFirst(labels, camera.position.toArray())) {
    const place = new Vector3(...worldPosition).project(camera);
    // A depth beyond 1 means behind the camera or outside its near and far planes. Without this
    // check, names from behind would appear mirrored in the picture.
    if (Math.abs(place.z) > 1) continue;
    // Projected y points up, canvas y down: (0, 0.5) on 800 × 600 becomes (400, 150).
    const [x, y] = [((place.x + 1) / 2) * width, ((1 - place.y) / 2) * height];
    const own = scale * labelScale(camera, distance);
    // Must be set before measureText, which uses the current font.
    context.font = `${textSize * own}px sans-serif`;
    const boxWidth = context.measureText(text).width + 2 * sideMargin * own;
    const [left, top] = [x - boxWidth / 2, y - (boxHeight * own) / 2];
    if (left > width || top > height || left + boxWidth < 0 || top + boxHeight * own < 0) continue;
    context.fillStyle = surface;
    context.beginPath();
    context.roundRect(left, top, boxWidth, boxHeight * own, (boxHeight * own) / 2);
    context.fill();
    context.fillStyle = ink;
    context.fillText(text, x, y);
  }
}
