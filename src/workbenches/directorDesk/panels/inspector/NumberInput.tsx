import { useState } from 'react';
import { clamp } from '@/common/numbers';
import type { Range } from '@/kit/controls/range';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';
import { formatStepValue, steppedValue, toFiniteNumber } from '../../scene/values';

interface NumberInputProps {
  label: string;
  value: number;
  step?: number;
  /** The allowed range. A number outside is corrected once the field is left; without a range every number counts. */
  range?: Range;
  onChange(value: number): void;
}

/** A number field. The scene follows while the user types. */
export function NumberInput({ label, value, step, range, onChange }: NumberInputProps) {
  const [typed, setTyped] = useState<string>();
  const text = typed ?? formatStepValue(value, 4);
  const change = (next: string) => {
    setTyped(next);
    const number = toFiniteNumber(next);
    if (number !== null && (next.trim() || !range)) onChange(number);
  };
  return (
    <TextField
      inputMode="decimal"
      aria-label={label}
      value={text}
      onChange={change}
      onFocus={event => event.target.select()}
      onKeyDown={event => {
        if (isComposingKey(event)) return;
        if (event.key === 'Enter' || event.key === 'Escape') {
          event.stopPropagation();
          event.currentTarget.blur();
          // Enter takes the number, and the field stays focused for a correction.
          if (event.key === 'Enter') event.currentTarget.focus();
        }
        if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') return;
        event.preventDefault();
        change(steppedValue(text, event.key === 'ArrowUp' ? 1 : -1, { step, ...range }));
      }}
      onBlur={() => {
        if (typed !== undefined && range)
          onChange(clamp(toFiniteNumber(typed) ?? value, range.min, range.max));
        setTyped(undefined);
      }}
    />
  );
}
