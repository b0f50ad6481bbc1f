import { addPoints, type Point, rotatePoint, type Size, toDegrees } from '../geometry/points';
import { pointData, polygonPathData, starVertices, verticesAround } from '../geometry/polygons';

export const STAR_VERTEX_COUNT = 10;
export const STAR_INNER_RATIO = 0.45;

/** In pixels. */
export interface OutlineBox {
  centerX: number;
  centerY: number;
  halfWidth: number;
  halfHeight: number;
  rotationRad: number;
}

/** SVG path data, so that the preview's overlay and the picture are drawn from the same outline. */
export type Outline = (box: OutlineBox) => string;

/** Where a point of the square from −1 to 1 lies in the box. */
function place({ x, y }: Point, box: OutlineBox): Point {
  const turned = rotatePoint({ x: x * box.halfWidth, y: y * box.halfHeight }, box.rotationRad);
  return addPoints({ x: box.centerX, y: box.centerY }, turned);
}

function polygonOutline(vertices: Point[]): Outline {
  return box => polygonPathData(vertices.map(vertex => place(vertex, box)));
}

export const rectangleOutline = polygonOutline([
  { x: -1, y: -1 },
  { x: 1, y: -1 },
  { x: 1, y: 1 },
  { x: -1, y: 1 },
]);

export const diamondOutline = polygonOutline(verticesAround(4));

const starOutline = polygonOutline(starVertices({ count: STAR_VERTEX_COUNT, innerRatio: STAR_INNER_RATIO }));

export const ellipseOutline: Outline = box => {
  const at = (x: number) => pointData(place({ x, y: 0 }, box));
  const half = `A ${box.halfWidth},${box.halfHeight} ${toDegrees(box.rotationRad)} 0 1`;
  return `M ${at(-1)} ${half} ${at(1)} ${half} ${at(-1)} Z`;
};

export const heartOutline: Outline = box => {
  const at = (x: number, y: number) => pointData(place({ x, y }, box));
  const notch = at(0, -0.475);
  const tip = at(0, 0.725);
  return `M ${notch} C ${at(1, -1.225)} ${at(1, -0.125)} ${tip} C ${at(-1, -0.125)} ${at(-1, -1.225)} ${notch} Z`;
};

/** The outline, unturned, in a box whose top left corner is the origin. */
export function overlayPathData(outline: Outline, { width, height }: Size): string {
  const [halfWidth, halfHeight] = [width / 2, height / 2];
  return outline({ centerX: halfWidth, centerY: halfHeight, halfWidth, halfHeight, rotationRad: 0 });
}

export const buildStarOverlayPathData = (size: Size): string => overlayPathData(starOutline, size);
export const buildStarPath = (box: OutlineBox): Path2D => new Path2D(starOutline(box));
export const buildHeartPath = (box: OutlineBox): Path2D => new Path2D(heartOutline(box));
