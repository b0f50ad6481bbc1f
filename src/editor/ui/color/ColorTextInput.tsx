import { useState } from 'react';
import { isComposingKey } from '@/kit/keys';
import { type ColorFormat, formatColorValue, readAnyColor, readTypedColor, splitAlpha } from './colorValue';

interface ColorTextInputProps {
  value: string;
  format: ColorFormat;
  onApply: (value: string) => void;
}

/** A colour as text. What is typed applies when the field is left, a pasted colour at once. */
export function ColorTextInput({ value, format, onApply }: ColorTextInputProps) {
  const [draft, setDraft] = useState<{ text: string; replaces: string }>();
  const { rgb, alpha } = splitAlpha(value);
  const shown = formatColorValue(rgb, format).toUpperCase();
  const typed = draft?.replaces === shown ? draft.text : undefined;

  function apply(color: string | undefined) {
    setDraft(undefined);
    if (color) onApply(color);
  }
  return (
    <input
      aria-label="颜色值"
      autoComplete="off"
      spellCheck={false}
      value={typed ?? shown}
      onFocus={({ target }) => target.select()}
      onChange={({ target }) =>
        setDraft({ text: format === 'hex' ? target.value.replace('#', '') : target.value, replaces: shown })
      }
      // Without typing nothing applies: HSL is shown rounded, and reading it back would change the colour.
      onBlur={() => typed !== undefined && apply(readTypedColor(typed, format, alpha))}
      onKeyDown={event => event.key === 'Enter' && !isComposingKey(event) && event.currentTarget.blur()}
      onPaste={event => {
        const color = readAnyColor(event.clipboardData.getData('text'), alpha);
        if (!color) return;
        event.preventDefault();
        apply(color);
      }}
    />
  );
}
