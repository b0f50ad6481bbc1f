import { type ReactNode, useId } from 'react';
import './radioGroup.css';

export interface RadioGroupProps<Value extends string> {
  value: Value;
  options: readonly { value: Value; label: ReactNode }[];
  onChange: (value: Value) => void;
  disabled?: boolean;
  'aria-label': string;
}

/** One choice among a few whose labels are too long to stand side by side. */
export function RadioGroup<Value extends string>({
  value,
  options,
  onChange,
  ...rest
}: RadioGroupProps<Value>) {
  const name = useId();
  return (
    <fieldset {...rest} className="cx-radios">
      {options.map(option => (
        <label key={option.value}>
          <input
            type="radio"
            name={name}
            checked={option.value === value}
            onChange={() => onChange(option.value)}
          />
          {option.label}
        </label>
      ))}
    </fieldset>
  );
}
