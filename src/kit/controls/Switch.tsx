import { useId } from 'react';
import './switch.css';

export interface SwitchProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  disabled?: boolean;
  label?: string;
  ariaLabel?: string;
  title?: string;
}

export function Switch({ checked, onChange, disabled = false, label, ariaLabel, title }: SwitchProps) {
  const id = useId();
  const control = (
    <button
      id={id}
      type="button"
      role="switch"
      aria-checked={checked}
      aria-label={label ? undefined : ariaLabel}
      title={title}
      disabled={disabled}
      className={checked ? 'cx-sw on' : 'cx-sw'}
      onClick={() => onChange(!checked)}
    />
  );
  if (!label) return control;
  return (
    <span className="cx-swrow">
      <label htmlFor={id}>{label}</label>
      {control}
    </span>
  );
}
