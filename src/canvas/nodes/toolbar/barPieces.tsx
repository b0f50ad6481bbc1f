import { ChevronDown, type LucideIcon } from 'lucide-react';
import { type ButtonHTMLAttributes, type ReactNode, type Ref, useLayoutEffect, useRef } from 'react';
import { findNodeElement } from '@/canvas/view/flow/nodeElement';
import { canvasViewport } from '@/canvas/view/flow/viewport/canvasViewport';
import { shiftInto } from '@/canvas/view/flow/viewport/viewMath';
import { clearRoom, coversCanvas, onCoversMoved, wholeCanvas } from '@/kit/covers/covers';
import { overlap } from '@/kit/overlays/place';
import { Tooltip } from '@/kit/overlays/Tooltip';
import styles from './bar.module.css';

const edgeMargin = 8;

/** A picture that fills the window, or stands at its edge, would push its bar out of reach. The bar leaves with it. */
function keepInView(seat: HTMLElement, bar: HTMLElement) {
  const node = findNodeElement(seat.closest<HTMLElement>('[data-id]')?.dataset.id ?? '');
  if (!node) return;
  const room = clearRoom('bar');
  bar.style.maxWidth = `${room.right - room.left - 2 * edgeMargin}px`;
  const own = seat.getBoundingClientRect();
  const x = shiftInto(own.left, own.right, room.left + edgeMargin, room.right - edgeMargin);
  const y = shiftInto(own.top, own.bottom, room.top + edgeMargin, room.bottom - edgeMargin);
  bar.style.translate = overlap(node.getBoundingClientRect(), wholeCanvas()) ? `${x}px ${y}px` : '';
}

/** The row of controls that floats at a node. `lift` raises it, in pixels of the screen. */
export function FloatingBar({
  label,
  lift = 0,
  children,
}: {
  label: string;
  lift?: number;
  children: ReactNode;
}) {
  const seatRef = useRef<HTMLDivElement>(null);
  const barRef = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    let frame = 0;
    const place = () => seatRef.current && barRef.current && keepInView(seatRef.current, barRef.current);
    place();
    // The seat follows the view a moment later.
    function placeSoon() {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(place);
    }
    const stops = [canvasViewport.subscribe(placeSoon), onCoversMoved(placeSoon)];
    return () => {
      for (const stop of stops) stop();
      cancelAnimationFrame(frame);
    };
  });
  useLayoutEffect(() => coversCanvas('bar')(barRef.current), []);
  return (
    <div ref={seatRef} className={styles.seat} style={{ marginBottom: lift }}>
      <div ref={barRef} role="toolbar" aria-label={label} className={styles.bar}>
        {children}
      </div>
    </div>
  );
}

export const BarSeparator = () => <span className={styles.separator} />;

export function BarText({ isTitle, children }: { isTitle?: boolean; children: ReactNode }) {
  return <span className={isTitle ? styles.title : styles.text}>{children}</span>;
}

/** Hangs under its bar, so that no control moves when it comes and goes. */
export function BarNote({ children }: { children: ReactNode }) {
  return (
    <span role="status" className={styles.note}>
      {children}
    </span>
  );
}

interface NodeToolbarButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  icon?: LucideIcon;
  /** The accessible name. */
  name: string;
  label?: string;
  /** The name when absent. */
  tip?: string;
  /** Given for what can be on or off. */
  active?: boolean;
  /** Given for what opens a menu: whether that is open. */
  menuOpen?: boolean;
  ref?: Ref<HTMLButtonElement>;
}

export function NodeToolbarButton({
  icon: Icon,
  name,
  label,
  tip = name,
  active,
  menuOpen,
  children,
  ...button
}: NodeToolbarButtonProps) {
  const hasMenu = menuOpen !== undefined;
  return (
    <Tooltip content={tip === label || menuOpen ? null : tip} placement="top">
      <button
        {...button}
        type="button"
        className={styles.button}
        aria-label={name}
        aria-pressed={active}
        aria-haspopup={hasMenu || undefined}
        aria-expanded={menuOpen}
      >
        {Icon && <Icon size={16} aria-hidden />}
        {children}
        {label}
        {hasMenu && <ChevronDown size={12} className={styles.caret} aria-hidden />}
      </button>
    </Tooltip>
  );
}
