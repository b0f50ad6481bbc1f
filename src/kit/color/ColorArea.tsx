import type { CSSProperties, KeyboardEvent, PointerEvent } from 'react';
import { clampUnit } from '@/common/numbers';
import { pointInside } from '../pointerPlace';
import styles from './color.module.css';

/** Shares of the area's width and height. */
export interface Spot {
  x: number;
  y: number;
}

interface ColorAreaProps extends Spot {
  label: string;
  className?: string;
  onMove: (spot: Spot) => void;
  onEnd: () => void;
}

const keySteps: Record<string, Spot> = {
  ArrowLeft: { x: -0.01, y: 0 },
  ArrowRight: { x: 0.01, y: 0 },
  ArrowUp: { x: 0, y: -0.01 },
  ArrowDown: { x: 0, y: 0.01 },
};

/** A square or bar of the picker, with its knob. */
export function ColorArea({ label, className, x, y, onMove, onEnd }: ColorAreaProps) {
  const follow = (event: PointerEvent) => onMove(pointInside(event.currentTarget, event));
  function nudge(event: KeyboardEvent) {
    const step = keySteps[event.key];
    if (!step) return;
    event.preventDefault();
    onMove({ x: clampUnit(x + step.x), y: clampUnit(y + step.y) });
  }
  return (
    <div
      role="slider"
      tabIndex={0}
      aria-label={label}
      aria-valuenow={Math.round(x * 100)}
      className={className}
      style={{ '--x': x, '--y': y } as CSSProperties}
      onPointerDown={event => {
        if (event.button !== 0) return;
        event.preventDefault();
        event.currentTarget.setPointerCapture(event.pointerId);
        follow(event);
      }}
      onPointerMove={event => event.currentTarget.hasPointerCapture(event.pointerId) && follow(event)}
      onLostPointerCapture={onEnd}
      onKeyDown={nudge}
      onKeyUp={onEnd}
    >
      <span className={styles.knob} />
    </div>
  );
}
