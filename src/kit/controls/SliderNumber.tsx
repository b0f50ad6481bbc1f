import { type KeyboardEvent, type PointerEvent, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { dragValue, type Range, stepBy } from './range';
import { type NumberName, SliderEditor } from './SliderEditor';

interface SliderNumberProps {
  value: number;
  range: Range;
  text: string;
  isLive: boolean;
  disabled: boolean;
  name: NumberName;
  onDrag: (value: number) => void;
  onChange: (value: number) => void;
  onCommit: ((value: number) => void) | undefined;
}

/** A press that moves less than this is a click. */
const dragThreshold = 3;

/** The slider's number: dragged sideways, stepped by keys, or typed after a click. */
export function SliderNumber({
  value,
  range,
  text,
  isLive,
  disabled,
  name,
  onDrag,
  onChange,
  onCommit,
}: SliderNumberProps) {
  const [isEditing, setEditing] = useState(false);
  const numberRef = useRef<HTMLSpanElement>(null);
  /** `value` is there once the press has become a drag. */
  const drag = useRef<{ x: number; start: number; value?: number }>(undefined);

  if (isEditing) {
    const endEditing = (byKey: boolean) => {
      flushSync(() => setEditing(false));
      if (byKey) numberRef.current?.focus();
    };
    return (
      <SliderEditor
        value={value}
        range={range}
        name={name}
        onChange={onChange}
        onCommit={onCommit}
        onEnd={endEditing}
      />
    );
  }

  const startDrag = (event: PointerEvent<HTMLElement>) => {
    if (disabled || event.button !== 0) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    drag.current = { x: event.clientX, start: value };
  };
  const moveDrag = ({ clientX }: PointerEvent) => {
    const { current } = drag;
    if (!current) return;
    const travel = clientX - current.x;
    if (current.value === undefined && Math.abs(travel) < dragThreshold) return;
    const next = dragValue(current.start, travel, range);
    if (next !== (current.value ?? current.start)) onDrag(next);
    current.value = next;
  };
  const endDrag = () => {
    const { current } = drag;
    drag.current = undefined;
    if (!current) return;
    if (current.value === undefined) setEditing(true);
    else onCommit?.(current.value);
  };
  const handleKey = (event: KeyboardEvent) => {
    if (disabled) return;
    if (event.key === 'Enter' || event.key === ' ') setEditing(true);
    else if (event.key === 'ArrowUp' || event.key === 'ArrowDown') {
      const next = stepBy(value, event.key, range);
      onChange(next);
      onCommit?.(next);
    } else return;
    event.preventDefault();
    event.stopPropagation();
  };
  return (
    <span
      ref={numberRef}
      role="spinbutton"
      tabIndex={disabled ? -1 : 0}
      {...name}
      aria-valuemin={range.min}
      aria-valuemax={range.max}
      aria-valuenow={value}
      aria-valuetext={text}
      aria-disabled={disabled}
      className={`prm-slider-value ${isLive ? 'live' : ''}`}
      onPointerDown={startDrag}
      onPointerMove={moveDrag}
      onPointerUp={endDrag}
      onPointerCancel={() => {
        drag.current = undefined;
      }}
      onKeyDown={handleKey}
    >
      {text}
    </span>
  );
}
