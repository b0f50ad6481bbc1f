import { type Size, toRadians } from '../geometry/points';
import type { ShapeMaskParams, ShapeMaskType, StrokeAlign } from '../model/masks';
import { clamp } from '../model/numbers';
import { createBoxMaskInteraction } from './boxControls';
import { computeBoxMaskParamUpdate } from './maskDrags';
import { canvasBounds, centerOnCanvas } from './maskFrame';
import { CENTER_PARAMS, DEFAULT_MASK_PARAMS, HEIGHT_PARAM, ROTATION_PARAM, WIDTH_PARAM } from './maskParams';
import { boxMaskSize } from './maskSnapping';
import {
  buildHeartPath,
  buildStarOverlayPathData,
  buildStarPath,
  diamondOutline,
  ellipseOutline,
  heartOutline,
  type OutlineBox,
  overlayPathData,
  rectangleOutline,
} from './outlines';
import type { MaskBehaviour, MaskCanvas } from './records';

const DEFAULT_SHARE = WIDTH_PARAM.default;
const CINEMA_ASPECT = 2.39;
/** A picture that is as wide as the cinema's already still gets bars, and of an upright one enough is left. */
const MAX_DEFAULT_BAND = 0.8;
const MIN_DEFAULT_BAND = 0.5;

/** How far the middle of a stroke lies outside the outline, in stroke widths. */
const STROKE_OFFSETS: Record<StrokeAlign, number> = { inside: -0.5, center: 0, outside: 0.5 };

interface Shape {
  type: ShapeMaskType;
  name: string;
  sizeMode?: 'width-height' | 'height-only';
  buildPath(box: OutlineBox, canvas: Size): Path2D;
  /** Shapes without this function have the box itself as their outline. */
  buildOverlayPath?(size: Size): string;
  /** The size of a new mask on an element of that aspect. */
  defaultSize?(aspect: number): Size;
  /** The box whose outline lies `offset` pixels outside this one's. */
  grow?(box: OutlineBox, offset: number): Pick<OutlineBox, 'halfWidth' | 'halfHeight'>;
}

function resolveBox({ resolvedParams, ...canvas }: MaskCanvas<ShapeMaskParams>): OutlineBox {
  const { x, y } = centerOnCanvas(resolvedParams, canvasBounds(canvas));
  const { width, height } = boxMaskSize(resolvedParams, canvas);
  const rotationRad = toRadians(resolvedParams.rotation);
  return { centerX: x, centerY: y, halfWidth: width / 2, halfHeight: height / 2, rotationRad };
}

/** Square in pixels, so that a new ellipse is a circle. */
function squareSize(aspect: number): Size {
  return { width: DEFAULT_SHARE * Math.min(1, 1 / aspect), height: DEFAULT_SHARE * Math.min(1, aspect) };
}

function defineShapeMask({
  type,
  name,
  sizeMode = 'width-height',
  buildPath,
  buildOverlayPath,
  defaultSize = squareSize,
  grow = (box, offset) => ({ halfWidth: box.halfWidth + offset, halfHeight: box.halfHeight + offset }),
}: Shape): MaskBehaviour<ShapeMaskParams> {
  return {
    type,
    name,
    features: { hasPosition: true, hasRotation: true, sizeMode },
    params: [
      ...CENTER_PARAMS,
      ...(sizeMode === 'width-height' ? [WIDTH_PARAM] : []),
      HEIGHT_PARAM,
      ROTATION_PARAM,
    ],
    interaction: createBoxMaskInteraction({ sizeMode, buildOverlayPath }),
    buildDefault({ elementSize }) {
      const aspect =
        elementSize?.width && elementSize.height ? Math.abs(elementSize.width / elementSize.height) : 1;
      return { type, params: { ...DEFAULT_MASK_PARAMS, ...defaultSize(aspect) } };
    },
    computeParamUpdate: computeBoxMaskParamUpdate,
    renderer: {
      body: { kind: 'fillPath', buildPath: canvas => buildPath(resolveBox(canvas), canvas) },
      stroke: {
        kind: 'strokeFromPath',
        buildStrokePath(canvas) {
          const { strokeAlign, strokeWidth } = canvas.resolvedParams;
          const box = resolveBox(canvas);
          const { halfWidth, halfHeight } = grow(box, STROKE_OFFSETS[strokeAlign] * strokeWidth);
          return buildPath(
            { ...box, halfWidth: Math.max(1, halfWidth), halfHeight: Math.max(1, halfHeight) },
            canvas,
          );
        },
      },
    },
  };
}

export const cinematicBarsMask = defineShapeMask({
  type: 'cinematic-bars',
  name: '电影黑边',
  sizeMode: 'height-only',
  // A band without ends, however it is moved and turned.
  buildPath(box, { width, height }) {
    const halfWidth = Math.hypot(box.centerX, box.centerY) + 2 * Math.hypot(width, height);
    return new Path2D(rectangleOutline({ ...box, halfWidth }));
  },
  defaultSize: aspect => ({
    width: 1,
    height: clamp(aspect / CINEMA_ASPECT, MIN_DEFAULT_BAND, MAX_DEFAULT_BAND),
  }),
});

export const rectangleMask = defineShapeMask({
  type: 'rectangle',
  name: '矩形',
  buildPath: box => new Path2D(rectangleOutline(box)),
  defaultSize: () => ({ width: DEFAULT_SHARE, height: DEFAULT_SHARE }),
});

export const ellipseMask = defineShapeMask({
  type: 'ellipse',
  name: '椭圆',
  buildPath: box => new Path2D(ellipseOutline(box)),
  buildOverlayPath: size => overlayPathData(ellipseOutline, size),
});

export const heartMask = defineShapeMask({
  type: 'heart',
  name: '心形',
  buildPath: buildHeartPath,
  buildOverlayPath: size => overlayPathData(heartOutline, size),
});

export const diamondMask = defineShapeMask({
  type: 'diamond',
  name: '菱形',
  buildPath: box => new Path2D(diamondOutline(box)),
  buildOverlayPath: size => overlayPathData(diamondOutline, size),
  // The sides are slanted, so the tips have to move further than the sides do.
  grow({ halfWidth, halfHeight }, offset) {
    const factor = 1 + offset * Math.hypot(1 / halfWidth, 1 / halfHeight);
    return { halfWidth: halfWidth * factor, halfHeight: halfHeight * factor };
  },
});

export const starMask = defineShapeMask({
  type: 'star',
  name: '星形',
  buildPath: buildStarPath,
  buildOverlayPath: buildStarOverlayPathData,
});
