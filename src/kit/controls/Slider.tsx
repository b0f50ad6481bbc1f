import { type CSSProperties, type KeyboardEvent, type SyntheticEvent, useId, useMemo } from 'react';
import { Tooltip } from '../overlays/Tooltip';
import { useFlash } from '../useFlash';
import { fitToRange, type Range, shareOf } from './range';
import { SliderNumber } from './SliderNumber';
import './slider.css';

export interface SliderProps extends Range {
  value: number;
  /** Every change, also while dragging. */
  onChange: (value: number) => void;
  /** The value at the end of a drag, a key press or an edit. */
  onCommit?: (value: number) => void;
  /** Values marked with a dot; without them both ends and 0 are, or the quarters where 0 isn't between. */
  ticks?: readonly number[];
  showValue?: boolean;
  format?: (value: number) => string;
  disabled?: boolean;
  label?: string;
  /** The accessible name of a slider without a label. */
  'aria-label'?: string;
  /** Names the number where the slider's own label isn't enough. */
  numberLabel?: string;
  help?: string;
  className?: string;
}

const movingKeys = ['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'PageUp', 'PageDown', 'Home', 'End'];

export function Slider({
  value,
  min,
  max,
  step,
  onChange,
  onCommit,
  ticks,
  showValue = true,
  format = String,
  disabled = false,
  label,
  'aria-label': ariaLabel,
  numberLabel,
  help,
  className,
}: SliderProps) {
  const range = { min, max, step };
  const [isLive, flash] = useFlash(400);
  const labelId = useId();
  /** A range with 0 inside is filled from there to either side: at 0 nothing is changed. */
  const hasMiddle = min < 0 && max > 0;
  const origin = hasMiddle ? shareOf(0, range) : 0;
  const dots = useMemo(() => {
    const usual = hasMiddle ? [0, origin, 1] : [0, 0.25, 0.5, 0.75, 1];
    return dotsAt(ticks?.map(tick => shareOf(tick, { min, max })) ?? usual);
  }, [ticks, hasMiddle, origin, min, max]);

  const fill = shareOf(value, range);
  const shares = { '--from': Math.min(fill, origin), '--to': Math.max(fill, origin), '--zero': origin };

  const readValue = (event: SyntheticEvent<HTMLInputElement>) =>
    fitToRange(event.currentTarget.valueAsNumber, range);
  const changeLive = (next: number) => {
    flash();
    onChange(next);
  };
  return (
    <div className={`prm-slider-row ${disabled ? 'disabled' : ''} ${className ?? ''}`}>
      {label && (
        <span id={labelId} className="prm-slider-label">
          {label}
        </span>
      )}
      {help && (
        <Tooltip content={help}>
          <button type="button" className="prm-slider-help" aria-label={help}>
            ?
          </button>
        </Tooltip>
      )}
      <span className="prm-slider-track" style={shares as CSSProperties}>
        <span className="prm-slider-dots" style={{ backgroundImage: dots }} />
        {hasMiddle && <span className="prm-slider-zero" />}
        <input
          type="range"
          value={value}
          min={min}
          max={max}
          step={step && step > 0 ? step : 'any'}
          disabled={disabled}
          aria-label={ariaLabel}
          aria-labelledby={label && labelId}
          onChange={event => changeLive(readValue(event))}
          onPointerUp={event => onCommit?.(readValue(event))}
          onKeyUp={(event: KeyboardEvent<HTMLInputElement>) => {
            if (movingKeys.includes(event.key)) onCommit?.(readValue(event));
          }}
        />
      </span>
      {showValue && (
        <SliderNumber
          value={value}
          range={range}
          text={format(value)}
          isLive={isLive}
          disabled={disabled}
          name={numberLabel ? { 'aria-label': numberLabel } : { 'aria-labelledby': label && labelId }}
          onDrag={changeLive}
          onChange={onChange}
          onCommit={onCommit}
        />
      )}
    </div>
  );
}

/** The dots' box is two pixels wider than the track at each end, so that the outer dots are whole. */
function dotsAt(shares: readonly number[]): string {
  const dot = 'var(--dot) 1.5px, transparent 2px';
  return shares
    .map(share => `radial-gradient(circle at calc(2px + (100% - 4px) * ${share}) 50%, ${dot})`)
    .join(',');
}
