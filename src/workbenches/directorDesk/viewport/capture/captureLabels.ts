import { type PerspectiveCamera, Vector3 } from 'three';
import type { AspectFrameRect } from '../aspectFrame';
import { farthestFirst, type SceneLabel } from '../objects/sceneLabels';
import { themeTriplet } from '../themeValue';

const textSize = 12;
const sideMargin = 10;
const boxHeight = 24;

interface LabelOptions {
  camera: PerspectiveCamera;
  /** What the picture shows of the view, in CSS pixels. */
  region: AspectFrameRect;
  /** Picture pixels for each of them. */
  scale: number;
  viewWidth: number;
  viewHeight: number;
  labels: readonly SceneLabel[];
}

/** Paints the names over the characters, as the live view shows them. */
export function paintCaptureLabels(
  context: CanvasRenderingContext2D,
  { camera, region, scale, viewWidth, viewHeight, labels }: LabelOptions,
): void {
  const { width, height } = context.canvas;
  const color = (name: string, fallback: string, alpha: number) =>
    `rgba(${themeTriplet(name, fallback).join(', ')}, ${alpha})`;
  const [surface, ink] = [
    color('--surface-1-rgb', '26 26 26', 0.92),
    color('--text-1-rgb', '255 255 255', 1),
  ];
  Object.assign(context, {
    font: `${textSize * scale}px sans-serif`,
    textAlign: 'center',
    textBaseline: 'middle',
  });
  for (const { text, worldPosition } of farthestFirst(labels, camera.position.toArray())) {
    const place = new Vector3(...worldPosition).project(camera);
    if (Math.abs(place.z) > 1) continue;
    const x = (((place.x + 1) / 2) * viewWidth - region.left) * scale;
    const y = (((1 - place.y) / 2) * viewHeight - region.top) * scale;
    const boxWidth = context.measureText(text).width + 2 * sideMargin * scale;
    const [left, top] = [x - boxWidth / 2, y - (boxHeight * scale) / 2];
    if (left > width || top > height || left + boxWidth < 0 || top + boxHeight * scale < 0) continue;
    context.fillStyle = surface;
    context.beginPath();
    context.roundRect(left, top, boxWidth, boxHeight * scale, (boxHeight * scale) / 2);
    context.fill();
    context.fillStyle = ink;
    context.fillText(text, x, y);
  }
}
