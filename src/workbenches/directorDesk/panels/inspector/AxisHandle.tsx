import { useRef } from 'react';
import { steppedValue } from '../../scene/values';

const pxPerStep = 10;

interface AxisHandleProps {
  axis: string;
  label: string;
  value: number;
  step?: number;
  onChange(value: number): void;
}

/** The letter of an axis. Dragging it sideways, or the arrow keys, changes the axis' number. */
export function AxisHandle({ axis, label, value, step, onChange }: AxisHandleProps) {
  const press = useRef<{ x: number; value: number; last: number }>(undefined);
  const after = (start: number, steps: number) => Number(steppedValue(start, steps, { step }));
  return (
    <button
      type="button"
      aria-label={label}
      title="左右拖动调整"
      onPointerDown={event => {
        if (event.button !== 0) return;
        event.currentTarget.setPointerCapture(event.pointerId);
        press.current = { x: event.clientX, value, last: after(value, 0) };
      }}
      onPointerMove={({ clientX }) => {
        const { current } = press;
        if (!current) return;
        const next = after(current.value, Math.round((clientX - current.x) / pxPerStep));
        if (next !== current.last) onChange(next);
        current.last = next;
      }}
      onLostPointerCapture={() => {
        press.current = undefined;
      }}
      onKeyDown={event => {
        if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') return;
        event.preventDefault();
        onChange(after(value, event.key === 'ArrowUp' ? 1 : -1));
      }}
    >
      {axis}
    </button>
  );
}
