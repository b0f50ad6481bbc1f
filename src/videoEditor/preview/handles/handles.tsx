// The parts of the editors that lie on the picture. All are placed in overlay pixels.
import type { LucideIcon } from 'lucide-react';
import type { PointerEvent, ReactNode } from 'react';
import type { Point } from '../../geometry/points';
import { edgeCursor } from './handleCursors';
import styles from './handles.module.css';

/**
 * The side of the square that takes the press, not the size of the mark drawn in it. IconHandle
 * passes 22 instead.
 */
export const HANDLE_HIT_AREA_PX = 18;

/** A part catches the pointer only when it has a handler. */
export interface Pressable {
  cursor?: string;
  onPointerDown?(press: PointerEvent): void;
}

interface HandleProps extends Pressable {
  screen: Point;
  label?: string;
}

/**
 * The base of the handles below, which pass their mark as children. Just the main button (0)
 * reaches the handler, so a right click starts no drag here, and the negative tabIndex keeps
 * handles out of the Tab order.
 */
export function HandleButton({
  screen,
  cursor,
  hitAreaSize = HANDLE_HIT_AREA_PX,
  label,
  onPointerDown,
  children,
}: HandleProps & { hitAreaSize?: number; children: ReactNode }) {
  const pointerEvents = onPointerDown ? 'auto' : 'none';
  return (
    <button
      type="button"
      tabIndex={-1}
      className={styles.handle}
      style={{
        left: screen.x,
        top: screen.y,
        width: hitAreaSize,
        height: hitAreaSize,
        cursor,
        pointerEvents,
      }}
      aria-label={label}
      title={label}
      onPointerDown={press => press.button === 0 && onPointerDown?.(press)}
    >
      {children}
    </button>
  );
}

/**
 * The cursor is set after the spread, so the one worked out here wins over a cursor from the
 * caller.
 */
export function EdgeHandle({
  edge,
  rotation,
  ...handle
}: HandleProps & { edge: 'left' | 'right' | 'top' | 'bottom'; rotation: number }) {
  // The direction in which the edge moves, which also turns the bar. With a rotation of 30, the
  // left edge gets 30 and the top edge 120, for which edgeCursor answers 'nesw-resize'.
  const angle = edge === 'left' || edge === 'right' ? rotation : rotation + 90;
  return (
    <HandleButton {...handle} cursor={edgeCursor(angle)}>
      <span className={styles.bar} style={{ rotate: `${angle}deg` }} />
    </HandleButton>
  );
}

/**
 * The default cursor fits the top left and bottom right corners of an unturned box. For another
 * corner or a turned box the caller has to pass one.
 */
export function CornerHandle({ cursor = 'nwse-resize', ...handle }: HandleProps) {
  return (
    <HandleButton {...handle} cursor={cursor}>
      <span className={styles.corner} />
    </HandleButton>
  );
}

export function IconHandle({ icon: Icon, cursor = 'grab', ...handle }: HandleProps & { icon: LucideIcon }) {
  return (
    <HandleButton {...handle} cursor={cursor} hitAreaSize={22}>
      <span className={styles.icon}>
        <Icon size={12} aria-hidden />
      </span>
    </HandleButton>
  );
}

/**
 * The size changes the drawn point alone; the area to press keeps its default, so a small point is
 * no harder to grab.
 */
export function PointHandle({
  size,
  isSelected,
  ...handle
}: HandleProps & { size: number; isSelected: boolean }) {
  return (
    <HandleButton {...handle}>
      <span className={styles.point} style={{ width: size, height: size }} data-selected={isSelected} />
    </HandleButton>
  );
}
