/*
 * Holds the shapes of marks and what can be done with them: a stroke is started, extended with
 * each move and finished, without changing the earlier mark in place. Strokes are told apart by
 * their fields: `points`, `x2`, or else a box. Finding and painting texts share one font function,
 * so the measured width fits what is seen.
 */
import type { Point } from '@/canvas/model/records';

/**
 * The point is the top left corner of the text, which is painted with a 'top' baseline.
 */
export interface TextMark extends Point {
  kind: 'text';
  color: string;
  fontSize: number;
  text: string;
}

/** A mark that is drawn with a drag. */
export type StrokeMark = { color: string; width: number } & (
  | { kind: 'pen' | 'eraser'; points: Point[] }
  | { kind: 'line' | 'arrow'; x1: number; y1: number; x2: number; y2: number }
  | { kind: 'rect' | 'ellipse'; x: number; y: number; w: number; h: number }
);

/** A mark on a picture. Its places are in pixels of the picture as the node shows it, whatever the zoom. */
export type Annotation = StrokeMark | TextMark;

/**
 * Derived from the marks, so a new kind of mark is a tool as well.
 */
export type DrawingTool = Annotation['kind'];

type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/**
 * Widths 1 and 2 both give the minimum of 12; from 3 on, the size is five times the width, so 20
 * gives 100.
 */
export const fontSizeFor = (width: number) => Math.max(12, 5 * width);

export const fontOf = (size: number) => `${size}px sans-serif`;

export function startMark(
  kind: StrokeMark['kind'],
  { x, y }: Point,
  pen: { color: string; width: number },
): StrokeMark {
  if (kind === 'pen' || kind === 'eraser') return { ...pen, kind, points: [{ x, y }] };
  if (kind === 'line' || kind === 'arrow') return { ...pen, kind, x1: x, y1: y, x2: x, y2: y };
  return { ...pen, kind, x, y, w: 0, h: 0 };
}

/**
 * A box keeps its starting corner, so its sides turn negative when dragged left or up: from (50,
 * 50) to (20, 70) they are -30 and 20.
 */
export function extendMark(mark: StrokeMark, to: Point): StrokeMark {
  if ('points' in mark) return { ...mark, points: [...mark.points, to] };
  if ('x2' in mark) return { ...mark, x2: to.x, y2: to.y };
  return { ...mark, w: to.x - mark.x, h: to.y - mark.y };
}

/** Completes a mark when the pointer lets go. A mark that is too small to be seen is dropped. */
export function finishMark(mark: StrokeMark): StrokeMark | undefined {
  // A click without a move leaves a single point and draws nothing.
  if ('points' in mark) return mark.points.length >= 2 ? mark : undefined;
  if ('x2' in mark) return Math.hypot(mark.x2 - mark.x1, mark.y2 - mark.y1) >= 2 ? mark : undefined;
  const [w, h] = [Math.abs(mark.w), Math.abs(mark.h)];
  // Both sides must reach 2, so a long but flat box is dropped too.
  if (w < 2 || h < 2) return undefined;
  // Moves the origin to the top left corner: the box at (50, 50) with sides -30 and 20 becomes
  // (20, 50) with 30 and 20.
  return { ...mark, x: mark.x + Math.min(0, mark.w), y: mark.y + Math.min(0, mark.h), w, h };
}

/** The index of the topmost text at a point; -1 without one. */
export function textMarkAt(context: Context, marks: readonly Annotation[], { x, y }: Point): number {
  const reach = 2;
  return marks.findLastIndex(mark => {
    if (mark.kind !== 'text') return false;
    // Must precede `measureText`, which uses the context's font. It stays set afterwards, but
    // painting a text sets its own.
    context.font = fontOf(mark.fontSize);
    const [right, bottom] = [mark.x + context.measureText(mark.text).width, mark.y + mark.fontSize];
    return x >= mark.x - reach && x <= right + reach && y >= mark.y - reach && y <= bottom + reach;
  });
}

function trace(context: Context, mark: StrokeMark) {
  if ('points' in mark) {
    // On an empty path the first `lineTo` acts as a `moveTo`, which is why the caller has to begin
    // a new path.
    for (const { x, y } of mark.points) context.lineTo(x, y);
  } else if ('x2' in mark) {
    const { x1, y1, x2, y2 } = mark;
    context.moveTo(x1, y1);
    context.lineTo(x2, y2);
    if (mark.kind === 'line') return;
    // The head is two strokes running back from the tip, 30 degrees to either side. From (0, 0) to
    // (100, 0) at width 5 their length is 20, and they end near (82.7, 10) and (82.7, -10).
    const direction = Math.atan2(y2 - y1, x2 - x1);
    const length = Math.max(12, 4 * mark.width);
    for (const angle of [direction - Math.PI / 6, direction + Math.PI / 6]) {
      context.moveTo(x2, y2);
      context.lineTo(x2 - length * Math.cos(angle), y2 - length * Math.sin(angle));
    }
  } else {
    // Sides may be negative during a drag. The centre still comes out right, but `ellipse` throws
    // on a negative radius, hence the absolute values.
    const { x, y, w, h } = mark;
    if (mark.kind === 'rect') context.rect(x, y, w, h);
    else context.ellipse(x + w / 2, y + h / 2, Math.abs(w) / 2, Math.abs(h) / 2, 0, 0, 2 * Math.PI);
  }
}

/** Paints a mark, `scale` times its size. The eraser clears whatever is on the context. */
export function drawAnnotation(context: Context, mark: Annotation, scale: number): void {
  // Without this pair of save and restore, scales would multiply from mark to mark, 4 and then 16,
  // and the eraser's mode would carry over to later marks.
  context.save();
  context.scale(scale, scale);
  if (mark.kind === 'text') {
    Object.assign(context, { fillStyle: mark.color, font: fontOf(mark.fontSize), textBaseline: 'top' });
    context.fillText(mark.text, mark.x, mark.y);
  } else {
    Object.assign(context, {
      strokeStyle: mark.color,
      lineWidth: mark.width,
      lineCap: 'round',
      lineJoin: 'round',
    });
    // Removes what was painted before it and leaves later marks alone, so the order of the marks
    // matters.
    if (mark.kind === 'eraser') context.globalCompositeOperation = 'destination-out';
    context.beginPath();
    trace(context, mark);
    context.stroke();
  }
  context.restore();
}
