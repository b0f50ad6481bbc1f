import {
  type Ref,
  type TextareaHTMLAttributes,
  use,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
} from 'react';
import { followOffset } from '@/common/textChange';
import { FieldId } from './Field';
import './textField.css';

export interface TextAreaProps
  extends Omit<TextareaHTMLAttributes<HTMLTextAreaElement>, 'value' | 'onChange'> {
  value: string;
  onChange: (value: string) => void;
  ref?: Ref<HTMLTextAreaElement>;
}

const stateOf = ({ value: text, selectionEnd: caret }: HTMLTextAreaElement) => ({ text, caret });

/** A text area sets its caret to the end whenever its text changes from outside, as undo does. This one keeps its place. */
export function TextArea({ value, onChange, onSelect, ref, className = '', ...rest }: TextAreaProps) {
  const field = useRef<HTMLTextAreaElement>(null);
  useImperativeHandle(ref, () => field.current as HTMLTextAreaElement, []);
  const seen = useRef({ text: value, caret: 0 });
  useLayoutEffect(() => {
    const { text, caret } = seen.current;
    const { current } = field;
    if (!current || text === value) return;
    const at = followOffset(text, value, caret);
    if (document.activeElement === current) current.setSelectionRange(at, at);
    seen.current = stateOf(current);
  }, [value]);
  return (
    <textarea
      id={use(FieldId)}
      {...rest}
      ref={field}
      value={value}
      onChange={({ target }) => {
        seen.current = stateOf(target);
        onChange(target.value);
      }}
      onSelect={event => {
        seen.current = stateOf(event.currentTarget);
        onSelect?.(event);
      }}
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
