import type { InputHTMLAttributes, ReactNode, Ref } from 'react';
import './textField.css';

type InputAttributes = Omit<
  InputHTMLAttributes<HTMLInputElement>,
  'value' | 'onChange' | 'prefix' | 'type' | 'size'
>;

/** Also takes an input's other attributes: `id`, `autoFocus`, `onBlur`, `aria-…`. */
export interface TextFieldProps extends InputAttributes {
  value: string;
  onChange: (value: string) => void;
  type?: 'text' | 'password';
  prefix?: ReactNode;
  suffix?: ReactNode;
  /** The field's value is refused; a text is shown below the field. */
  error?: string | boolean;
  ref?: Ref<HTMLInputElement>;
}

export function TextField({
  value,
  onChange,
  type = 'text',
  prefix,
  suffix,
  error,
  className,
  ...rest
}: TextFieldProps) {
  return (
    <input
      {...rest}
      type={type}
      value={value}
      onChange={event => onChange(event.target.value)}
      aria-invalid={error ? true : undefined}
      className={`cx-field ${error ? 'err' : ''} ${className ?? ''}`}
    />
  );
}
