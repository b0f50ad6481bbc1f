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
  /** A number outside is pulled back once the field is left. Without a range it counts as typed. */
  range?: Range;
  onChange(value: number): void;
}

/** A number that the scene follows while it is typed. */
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
          // It is taken, and can be corrected at once.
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
