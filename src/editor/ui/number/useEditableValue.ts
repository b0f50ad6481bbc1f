import { type KeyboardEvent, useEffect, useEffectEvent, useRef, useState } from 'react';
import { isComposingKey } from '@/kit/keys';
import { tryMathExpression } from '../../params/mathExpression';

export interface EditableValueOptions<Value> {
  displayValue: string;
  /** Null or undefined for a text that is no value. */
  parse: (text: string) => Value | null | undefined;
  onPreview: (value: Value) => void;
  onCommit: () => void;
  onCancel?: () => void;
  onStartEditing?: () => void;
  supportsExpressions?: boolean;
}

export interface EditableValue {
  displayValue: string;
  scrubTo(value: number): void;
  commitScrub(): void;
  onFocus(): void;
  onChange(event: { target: { value: string } }): void;
  onKeyDown(event: KeyboardEvent<HTMLElement>): void;
  onBlur(): void;
}

/** "-5" is a number, "10-5" an expression. */
export const isExpressionInput = (text: string) => /[+*/]|.-/.test(text.trim());

/** Editing in place: what is typed is previewed, leaving the field commits, and Escape cancels. */
export function useEditableValue<Value>({
  displayValue,
  parse,
  onPreview,
  onCommit,
  onCancel,
  onStartEditing,
  supportsExpressions = true,
}: EditableValueOptions<Value>): EditableValue {
  const [typed, setTyped] = useState<string | null>(null);
  const edit = useRef({ isCancelled: false, hasPreview: false }).current;

  function preview(text: string) {
    const value = parse(text);
    if (value === null || value === undefined) return;
    edit.hasPreview = true;
    onPreview(value);
  }
  function commit() {
    edit.hasPreview = false;
    onCommit();
  }
  const commitPreview = () => void (edit.hasPreview && commit());
  // A field that is taken off the page gets no blur, and its preview would stay.
  const endOnUnmount = useEffectEvent(commitPreview);
  useEffect(() => () => endOnUnmount(), []);

  return {
    displayValue: typed ?? displayValue,
    scrubTo: value => preview(String(value)),
    commitScrub: commitPreview,
    onFocus() {
      setTyped(displayValue);
      edit.isCancelled = false;
      onStartEditing?.();
    },
    onChange({ target }) {
      setTyped(target.value);
      preview(target.value);
    },
    onKeyDown(event) {
      if (event.key !== 'Escape' || isComposingKey(event)) return;
      Object.assign(edit, { isCancelled: true, hasPreview: false });
      onCancel?.();
      event.preventDefault();
      // Nor does this Escape close the dialog around the field.
      event.stopPropagation();
      event.currentTarget.blur();
    },
    onBlur() {
      setTyped(null);
      if (edit.isCancelled) {
        edit.isCancelled = false;
        return;
      }
      const result =
        supportsExpressions && typed && isExpressionInput(typed) ? tryMathExpression({ input: typed }) : null;
      if (result !== null) preview(String(result));
      commit();
    },
  };
}

/** What binds a `NumberField` to the value: `<NumberField {...fieldPropsOf(value)} />`. */
export function fieldPropsOf({ displayValue, scrubTo, commitScrub, ...handlers }: EditableValue) {
  return { ...handlers, value: displayValue, onScrub: scrubTo, onScrubEnd: commitScrub };
}
