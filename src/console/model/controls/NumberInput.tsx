import { useEffect, useEffectEvent, useState } from 'react';
import { TextField, type TextFieldProps } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';

interface NumberInputProps
  extends Pick<TextFieldProps, 'min' | 'max' | 'step' | 'aria-label' | 'placeholder' | 'title'> {
  value: number;
  onCommit(text: string): void;
}

/** Reports when the user has finished: held to its range key by key, "1024" could never be typed. */
export function NumberInput({ value, onCommit, ...field }: NumberInputProps) {
  const [draft, setDraft] = useState<string>();
  function commit() {
    if (draft !== undefined) onCommit(draft);
    setDraft(undefined);
  }
  // A press on the canvas closes the popover without moving the focus.
  const commitAtLast = useEffectEvent(commit);
  useEffect(() => () => commitAtLast(), []);
  return (
    <TextField
      {...field}
      type="number"
      value={draft ?? String(value)}
      onChange={setDraft}
      onBlur={commit}
      onKeyDown={event => {
        if (event.key === 'Enter' && !isComposingKey(event)) event.currentTarget.blur();
      }}
    />
  );
}
