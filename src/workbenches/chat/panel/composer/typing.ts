import type { TextRange } from '@/console/prompt/text/edits';

let field: HTMLTextAreaElement | null = null;

/** For the `ref` of the field in which the next question is written. */
export function setComposerField(element: HTMLTextAreaElement | null): void {
  field = element;
}

export const focusComposer = (): void => field?.focus({ preventScroll: true });

/** Writes at the caret, or in place of a range, as if the user typed it: Ctrl+Z takes it out again. */
export function typeIntoComposer(text: string, replaced?: TextRange): void {
  if (!field) return;
  focusComposer();
  if (replaced) field.setSelectionRange(replaced.start, replaced.end);
  if (text) document.execCommand('insertText', false, text);
  else if (field.selectionStart !== field.selectionEnd) document.execCommand('delete');
  field.scrollTop = field.scrollHeight;
}
