import { useState } from 'react';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';

/**
 * A text that is written when the user leaves it or presses Enter. Escape takes it back, and so does a number that was
 * emptied.
 */
export function CommittedField({
  value,
  onCommit,
  ...field
}: {
  value: string;
  onCommit(text: string): void;
  'aria-label': string;
  placeholder?: string;
  type?: 'text' | 'number';
  step?: number;
  min?: number;
  className?: string;
}) {
  const [typed, setTyped] = useState<string>();
  function commit() {
    const isEmptied = field.type === 'number' && !typed?.trim();
    if (typed !== undefined && typed !== value && !isEmptied) onCommit(typed);
    setTyped(undefined);
  }
  return (
    <TextField
      {...field}
      value={typed ?? value}
      onChange={setTyped}
      onBlur={commit}
      onKeyDown={event => {
        if (isComposingKey(event)) return;
        if (event.key === 'Enter') commit();
        if (event.key !== 'Escape' || typed === undefined) return;
        // The workbench would close.
        event.stopPropagation();
        setTyped(undefined);
      }}
    />
  );
}
