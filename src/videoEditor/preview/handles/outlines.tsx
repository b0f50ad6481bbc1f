/*
 * Draws paths, boxes and lines over the picture as SVG outlines. CanvasPathOutline is the base
 * that the others end in: OutlineBox hands a rectangle to OutlinePath, which places it by a
 * transform, and LineHandle lays two outlines over each other. Cursor and press handler travel
 * down with the props to the path element.
 */
import type { CSSProperties } from 'react';
import type { Point } from '../../geometry/points';
import type { Pressable } from './handles';
import styles from './handles.module.css';

const LINE_HIT_THICKNESS_PX = 14;

interface CanvasPathProps extends Pressable {
  pathData: string;
  /** An SVG transform into overlay pixels. The stroke keeps its width. */
  transform?: string;
  strokeWidth?: number;
  strokeOpacity?: number;
  dashed?: boolean;
  /** The parts of the path that catch the pointer. */
  hitArea?: CSSProperties['pointerEvents'];
}

export function CanvasPathOutline({
  pathData,
  strokeWidth = 1,
  strokeOpacity = 0.75,
  dashed,
  hitArea = 'stroke',
  cursor,
  onPointerDown,
  transform,
}: CanvasPathProps) {
  return (
    <svg className={styles.outline} aria-hidden>
      <path
        d={pathData}
        transform={transform}
        strokeWidth={strokeWidth}
        strokeOpacity={strokeOpacity}
        strokeDasharray={dashed ? '4 4' : undefined}
        style={{ cursor, pointerEvents: onPointerDown ? hitArea : 'none' }}
        onPointerDown={press => press.button === 0 && onPointerDown?.(press)}
      />
    </svg>
  );
}

interface BoxProps extends Pressable {
  center: Point;
  outlineWidth: number;
  outlineHeight: number;
  rotation: number;
  dashed?: boolean;
}

/** The path counts from the top left corner of the box. */
export function OutlinePath({
  center,
  outlineWidth,
  outlineHeight,
  rotation,
  ...path
}: BoxProps & { pathData: string }) {
  // SVG applies these from right to left: the middle of the box goes to the origin, is turned
  // there and then moves to the centre. Unturned, a 100 by 40 box centred on (200, 100) has its
  // path's (0, 0) at (150, 80). The hit area "all" takes presses inside the path as well as on its
  // stroke.
  const transform = `translate(${center.x} ${center.y}) rotate(${rotation}) translate(${-outlineWidth / 2} ${-outlineHeight / 2})`;
  return <CanvasPathOutline {...path} transform={transform} hitArea="all" />;
}

export function OutlineBox(box: BoxProps) {
  // A stroke lies half on each side of its path, so the rectangle is drawn half a pixel inside the
  // box: a width of 100 runs from 0.5 to 99.5. The lower bound keeps a box thinner than a pixel
  // from getting a negative length.
  const [width, height] = [Math.max(box.outlineWidth - 1, 0), Math.max(box.outlineHeight - 1, 0)];
  return <OutlinePath {...box} pathData={`M0.5 0.5h${width}v${height}h${-width}Z`} />;
}

/**
 * The line that is seen has no handler and lets the pointer through. The clear, thicker one over
 * it takes the press, which works because a hit area of "stroke" doesn't depend on opacity.
 */
export function LineHandle({ start, end, ...pressable }: Pressable & { start: Point; end: Point }) {
  const pathData = `M${start.x} ${start.y}L${end.x} ${end.y}`;
  return (
    <>
      <CanvasPathOutline pathData={pathData} />
      <CanvasPathOutline
        {...pressable}
        pathData={pathData}
        strokeWidth={LINE_HIT_THICKNESS_PX}
        strokeOpacity={0}
      />
    </>
  );
}
