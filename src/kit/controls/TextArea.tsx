import type { Ref, TextareaHTMLAttributes } from 'react';
import './textField.css';

export interface TextAreaProps
  extends Omit<TextareaHTMLAttributes<HTMLTextAreaElement>, 'value' | 'onChange'> {
  value: string;
  onChange: (value: string) => void;
  ref?: Ref<HTMLTextAreaElement>;
}

export function TextArea({ value, onChange, className = '', ...rest }: TextAreaProps) {
  return (
    <textarea
      {...rest}
      value={value}
      onChange={event => onChange(event.target.value)}
      className={`cx-field ${className}`}
    />
  );
}

/** How many characters a text has of those that it may have. */
export function CharCounter({ count, max }: { count: number; max: number }) {
  return (
    <span className={count > max ? 'cx-counter over' : 'cx-counter'}>
      {count}/{max}
    </span>
  );
}
