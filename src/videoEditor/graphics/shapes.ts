/*
 * Draws the built-in shapes on a canvas, from params that the user can set. Each entry in the list
 * brings its own params and a function that traces its outline. A shared wrapper turns that into a
 * full definition: it adds the fill and stroke params, reads them at render time, works out how
 * far the outline must stay from the edges, then clears, fills and strokes. Outlines are traced in
 * the units of the width and height passed to the render call.
 */
import type { Point, Size } from '../geometry/points';
import { starVertices, traceRoundedPolygon, verticesAround } from '../geometry/polygons';
import type { StrokeAlign } from '../model/masks';
import { clamp } from '../model/numbers';
import { type ElementParams, readChoiceParam, readNumberParam, readTextParam } from '../model/params';
import type { NumberParamDefinition, ParamDefinition } from '../params/definitions';
import { STROKE_ALIGN_PARAM, STROKE_ALIGNS } from '../params/strokeParams';
import type { GraphicDefinition } from './graphicRegistry';
import { strokeGraphicPath } from './strokeGraphicPath';

const DEFAULT_FILL = '#ffffff';
const DEFAULT_STROKE = '#000000';
/** The width of a stroke that is switched on for the first time. */
export const DEFAULT_GRAPHIC_STROKE_WIDTH = 12;

/**
 * The inferred return type is kept by `satisfies`, so `min` and `max` are known to be present when
 * `readLimited` clamps with them.
 */
function wholeNumber(key: string, label: string, value: number, min: number, max: number) {
  return { key, label, type: 'number', default: value, min, max, step: 1 } satisfies NumberParamDefinition;
}

const cornerRadius = wholeNumber('cornerRadius', '圆角', 0, 0, 50);
const sides = wholeNumber('sides', '边数', 5, 3, 12);
const points = wholeNumber('points', '角数', 5, 3, 12);
const depth = wholeNumber('depth', '内径', 45, 1, 99);

const fillParam: ParamDefinition = { key: 'fill', label: '填充', type: 'color', default: DEFAULT_FILL };
const strokeParams: ParamDefinition[] = [
  { key: 'stroke', label: '描边颜色', type: 'color', default: DEFAULT_STROKE, group: 'stroke' },
  { ...wholeNumber('strokeWidth', '描边宽度', 0, 0, 200), shortLabel: 'W', group: 'stroke' },
  { ...STROKE_ALIGN_PARAM, group: 'stroke', keyframable: true },
];

/**
 * Clamps to the range but doesn't round to the step: 5.4 sides come back as 5.4, and 20 as 12.
 * Callers that need a count round it themselves.
 */
function readLimited(params: ElementParams, param: ReturnType<typeof wholeNumber>): number {
  return clamp(readNumberParam(params, param.key, param.default), param.min, param.max);
}

/** From 0 for sharp corners to 1 for the roundest. */
const roundness = (params: ElementParams) => readLimited(params, cornerRadius) / cornerRadius.max;

interface Frame extends Size {
  /** How far the outline stays from the edges, so that a centred stroke isn't cut. */
  inset: number;
  /**
   * Read, with `strokeAlign`, by the rectangle alone, which makes its own room for an outside
   * stroke. `inset` is 0 in that case.
   */
  strokeWidth: number;
  strokeAlign: StrokeAlign;
}

interface Shape extends Omit<GraphicDefinition, 'render'> {
  lineJoin?: CanvasLineJoin;
  trace(path: Path2D, frame: Frame, params: ElementParams): void;
}

/**
 * Puts the fill first, then the shape's own params, then the stroke's, and wraps `trace` in the
 * steps that are the same for each shape.
 */
function defineShape({ trace, lineJoin = 'round', ...shape }: Shape): GraphicDefinition {
  return {
    ...shape,
    params: [fillParam, ...shape.params, ...strokeParams],
    render({ ctx, params, width, height }) {
      // A negative width counts as no stroke. Otherwise a centred one would give a negative inset
      // and push the outline past the edges.
      const strokeWidth = Math.max(0, readNumberParam(params, 'strokeWidth', 0));
      const strokeAlign = readChoiceParam(params, 'strokeAlign', STROKE_ALIGNS, 'center');
      const strokeColor = readTextParam(params, 'stroke', DEFAULT_STROKE);
      // Half of a centred stroke lies outside the outline: a width of 12 needs an inset of 6. An
      // inside stroke needs no room.
      const inset = strokeAlign === 'center' ? strokeWidth / 2 : 0;
      const path = new Path2D();
      trace(path, { width, height, inset, strokeWidth, strokeAlign }, params);

      ctx.clearRect(0, 0, width, height);
      ctx.save();
      ctx.fillStyle = readTextParam(params, 'fill', DEFAULT_FILL);
      ctx.fill(path);
      // Must be set before the stroke is drawn, since `strokeGraphicPath` takes the join from this
      // context, also for the separate canvas of an outside stroke.
      ctx.lineJoin = lineJoin;
      strokeGraphicPath({ ctx, path, strokeWidth, strokeAlign, strokeColor });
      ctx.restore();
    },
  };
}

/**
 * In a square of 1080 with a centred stroke of 12, this is 540 - 6 = 534. The floor of 1 keeps the
 * radius positive when the stroke is wider than the frame.
 */
const circumradius = ({ width, height, inset }: Frame) => Math.max(1, Math.min(width, height) / 2 - inset);

/**
 * Scales both axes by the same radius, so a shape keeps its proportions in a frame that isn't
 * square, and moves the origin to the middle of the frame.
 */
function placeInFrame(vertices: Point[], frame: Frame): Point[] {
  const radius = circumradius(frame);
  return vertices.map(({ x, y }) => ({ x: frame.width / 2 + x * radius, y: frame.height / 2 + y * radius }));
}

export const shapeGraphics: readonly GraphicDefinition[] = [
  defineShape({
    id: 'rectangle',
    name: '矩形',
    keywords: ['rectangle', 'square', '长方形', '正方形', '方块'],
    params: [cornerRadius],
    fillsFrame: true,
    lineJoin: 'miter',
    trace(path, frame, params) {
      // A rectangle fills its canvas, where nothing of an outside stroke would be seen.
      const inset = frame.strokeAlign === 'outside' ? frame.strokeWidth : frame.inset;
      // With an outside stroke of 12 in a width of 1080, 1056 is left, and the outline starts at
      // 12. A very wide stroke still leaves a side of 1.
      const width = Math.max(1, frame.width - 2 * inset);
      const height = Math.max(1, frame.height - 2 * inset);
      // Full roundness gives half of the shorter side, which turns a square into a circle.
      const radius = (Math.min(width, height) / 2) * roundness(params);
      path.roundRect((frame.width - width) / 2, (frame.height - height) / 2, width, height, radius);
    },
  }),
  defineShape({
    id: 'ellipse',
    name: '椭圆',
    keywords: ['ellipse', 'circle', 'oval', '圆形'],
    params: [],
    fillsFrame: true,
    trace(path, { width, height, inset }) {
      const radius = (size: number) => Math.max(1, size / 2 - inset);
      path.ellipse(width / 2, height / 2, radius(width), radius(height), 0, 0, 2 * Math.PI);
    },
  }),
  defineShape({
    id: 'polygon',
    name: '多边形',
    keywords: ['polygon', 'triangle', 'hexagon', '三角形', '菱形', '五边形', '六边形'],
    params: [sides, cornerRadius],
    trace(path, frame, params) {
      const count = Math.round(readLimited(params, sides));
      // Half the length of one side of a regular polygon: 6 sides at a circumradius of 540 give
      // 540 * sin(30°) = 270. It is the radius used at full roundness.
      const halfSide = circumradius(frame) * Math.sin(Math.PI / count);
      const vertices = placeInFrame(verticesAround(count), frame);
      traceRoundedPolygon({ path, vertices, radius: halfSide * roundness(params) });
    },
  }),
  defineShape({
    id: 'star',
    name: '星形',
    keywords: ['star', '星星', '五角星'],
    params: [points, depth],
    trace(path, frame, params) {
      // Tips and notches alternate, so 5 points need 10 vertices. Rounding before doubling keeps
      // the count even.
      const count = 2 * Math.round(readLimited(params, points));
      const vertices = starVertices({ count, innerRatio: readLimited(params, depth) / 100 });
      traceRoundedPolygon({ path, vertices: placeInFrame(vertices, frame), radius: 0 });
    },
  }),
];
