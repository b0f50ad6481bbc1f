import { type KeyboardEvent, useEffect, useEffectEvent, useState } from 'react';
import { isComposingKey } from '@/kit/keys';
import { ownEscape } from '../overlays/overlayStack';
import { type ColorFormat, formatColorValue, readAnyColor, readTypedColor, splitAlpha } from './colorValue';

interface ColorTextInputProps {
  value: string;
  format: ColorFormat;
  onApply: (value: string) => void;
}

/** A colour as text. What is typed applies when the field is left, a pasted colour at once; Escape drops it. */
export function ColorTextInput({ value, format, onApply }: ColorTextInputProps) {
  const [draft, setDraft] = useState<{ text: string; replaces: string }>();
  const { rgb, alpha } = splitAlpha(value);
  const shown = formatColorValue(rgb, format).toUpperCase();
  const typed = draft?.replaces === shown ? draft.text : undefined;

  function apply(color: string | undefined) {
    setDraft(undefined);
    if (color) onApply(color);
  }
  // Without typing nothing applies: HSL is shown rounded, and reading it back would change the colour.
  const leave = () => void (typed !== undefined && apply(readTypedColor(typed, format, alpha)));
  // A field that is taken off the page gets no blur.
  const leaveOnUnmount = useEffectEvent(leave);
  useEffect(() => () => leaveOnUnmount(), []);

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    if (isComposingKey(event)) return;
    if (event.key === 'Enter') event.currentTarget.blur();
    if (event.key !== 'Escape' || typed === undefined) return;
    event.stopPropagation();
    setDraft(undefined);
  }
  return (
    <input
      aria-label="颜色值"
      autoComplete="off"
      spellCheck={false}
      {...(typed !== undefined && ownEscape)}
      value={typed ?? shown}
      onFocus={({ target }) => target.select()}
      onChange={({ target }) =>
        setDraft({ text: format === 'hex' ? target.value.replace('#', '') : target.value, replaces: shown })
      }
      onBlur={leave}
      onKeyDown={onKeyDown}
      onPaste={event => {
        const color = readAnyColor(event.clipboardData.getData('text'), alpha);
        if (!color) return;
        event.preventDefault();
        apply(color);
      }}
    />
  );
}
