import { type InputHTMLAttributes, type ReactNode, type Ref, use, useId } from 'react';
import { FieldId } from './Field';
import './textField.css';

type InputAttributes = Omit<
  InputHTMLAttributes<HTMLInputElement>,
  'value' | 'onChange' | 'prefix' | 'type' | 'size'
>;

/** Also takes an input's other attributes: `id`, `autoFocus`, `onBlur`, `aria-…`. */
export interface TextFieldProps extends InputAttributes {
  value: string;
  onChange: (value: string) => void;
  type?: 'text' | 'password' | 'number' | 'date';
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
  className = '',
  ...rest
}: TextFieldProps) {
  const errorId = useId();
  const isWrapped = Boolean(prefix || suffix);
  const errorText = typeof error === 'string' && error;
  const input = (
    <input
      id={use(FieldId)}
      // The browser would offer what others have typed here.
      autoComplete="off"
      {...rest}
      type={type}
      value={value}
      onChange={event => onChange(event.target.value)}
      aria-invalid={error ? true : undefined}
      aria-describedby={errorText ? errorId : rest['aria-describedby']}
      className={`cx-field ${error ? 'err' : ''} ${isWrapped ? '' : className}`}
    />
  );
  const wrapStates = `${error ? 'has-err' : ''} ${rest.disabled ? 'is-disabled' : ''}`;
  return (
    <>
      {isWrapped ? (
        <span className={`cx-field-wrap ${wrapStates} ${className}`}>
          {prefix && <span className="cx-field-prefix">{prefix}</span>}
          {input}
          {suffix && <span className="cx-field-suffix">{suffix}</span>}
        </span>
      ) : (
        input
      )}
      {errorText && (
        <span id={errorId} className="cx-field-errtext">
          {errorText}
        </span>
      )}
    </>
  );
}
