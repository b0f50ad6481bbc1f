import { Check, Minus } from 'lucide-react';
import type { ReactNode } from 'react';
import './checkbox.css';

export interface CheckboxProps {
  checked: boolean | 'mixed';
  onChange: (checked: boolean) => void;
  disabled?: boolean;
  label?: ReactNode;
  'aria-label'?: string;
}

export function Checkbox({ checked, onChange, disabled = false, label, ...rest }: CheckboxProps) {
  const isMixed = checked === 'mixed';
  return (
    <label className={`cx-ck ${disabled ? 'disabled' : ''}`}>
      <span className={`cx-ck-box ${checked ? 'on' : ''}`}>
        {isMixed ? <Minus size={12} strokeWidth={3} /> : checked && <Check size={12} strokeWidth={3} />}
        <input
          {...rest}
          ref={input => {
            if (input) input.indeterminate = isMixed;
          }}
          type="checkbox"
          checked={checked === true}
          disabled={disabled}
          onChange={event => onChange(event.target.checked)}
        />
      </span>
      {label && <span>{label}</span>}
    </label>
  );
}
