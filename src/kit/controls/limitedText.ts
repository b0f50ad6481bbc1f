import type { CompositionEvent, InputEvent } from 'react';
import { characterCount, firstCharacters } from '@/common/characters';
import { toast } from '../dialogs/toast';

type TextElement = HTMLInputElement | HTMLTextAreaElement;

/**
 * An edit, less what doesn't fit: that was typed or pasted just before the caret. A text that is too long already may get
 * shorter, but no longer.
 */
export function fitEdit(before: string, after: string, caret: number, max: number): string {
  const surplus = characterCount(after) - Math.max(max, characterCount(before));
  if (surplus <= 0) return after;
  const head = after.slice(0, caret);
  return firstCharacters(head, Math.max(0, characterCount(head) - surplus)) + after.slice(caret);
}

/** Tells that the end of a pasted text was cut off, which a counter alone doesn't. */
export function tellLeftOut(given: string, taken: string, max: number): void {
  const count = characterCount(given) - characterCount(taken);
  if (count > 1) toast.warning(`最多 ${max} 字，有 ${count} 字没有放进来`);
}

/** The handlers of a field whose text must fit. While an input method composes, nothing is cut or left out. */
function fittedText(fitting: (typed: string, caret: number) => string, onChange: (text: string) => void) {
  function cut(field: TextElement) {
    const caret = field.selectionStart ?? field.value.length;
    const fitted = fitting(field.value, caret);
    if (fitted === field.value) return;
    const end = Math.min(fitted.length, field.value.length - caret);
    field.value = fitted;
    field.setSelectionRange(fitted.length - end, fitted.length - end);
  }
  return {
    // Comes before `onChange`, which then finds the text that fits.
    onInput({ currentTarget, nativeEvent }: InputEvent<TextElement>) {
      if (!nativeEvent.isComposing) cut(currentTarget);
    },
    onCompositionEnd({ currentTarget }: CompositionEvent<TextElement>) {
      const composed = currentTarget.value;
      cut(currentTarget);
      if (currentTarget.value !== composed) onChange(currentTarget.value);
    },
  };
}

/** For at most `max` characters as people count them: `maxLength` counts an emoji twice. */
export const limitedText = (text: string, max: number, onChange: (text: string) => void) =>
  fittedText((typed, caret) => {
    const fitted = fitEdit(text, typed, caret, max);
    tellLeftOut(typed, fitted, max);
    return fitted;
  }, onChange);

/** For a name of at most `max` letters, digits and underscores. */
export const plainName = (max: number, onChange: (text: string) => void) =>
  fittedText(typed => typed.replace(/\W/g, '').slice(0, max), onChange);
