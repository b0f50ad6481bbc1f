import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { TextField, type TextFieldProps } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';

interface NumberInputProps
  extends Pick<TextFieldProps, 'min' | 'max' | 'step' | 'aria-label' | 'placeholder' | 'title'> {
  /** Without a value, the placeholder shows. Only with one can the number be left empty. */
  value: number | undefined;
  onCommit(text: string): void;
}

/** Reports when the user has finished: held to its range key by key, "1024" could never be typed. */
export function NumberInput({ value, onCommit, ...field }: NumberInputProps) {
  const [draft, setDraft] = useState<string>();
  function commit() {
    if (draft || (draft === '' && field.placeholder)) onCommit(draft);
    setDraft(undefined);
  }
  // A press on the canvas or on the run button doesn't move the focus.
  const input = useRef<HTMLInputElement>(null);
  const onPress = useEffectEvent(({ target }: PointerEvent) => target !== input.current && commit());
  useEffect(() => {
    const listening = new AbortController();
    document.addEventListener('pointerdown', event => onPress(event), {
      capture: true,
      signal: listening.signal,
    });
    return () => listening.abort();
  }, []);
  return (
    <TextField
      {...field}
      ref={input}
      type="number"
      value={draft ?? String(value ?? '')}
      onChange={setDraft}
      onBlur={commit}
      onKeyDown={event => {
        if (event.key === 'Enter' && !isComposingKey(event)) event.currentTarget.blur();
      }}
    />
  );
}
