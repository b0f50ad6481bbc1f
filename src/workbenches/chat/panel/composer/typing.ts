import type { TextRange } from '@/console/prompt/text/edits';

let field: HTMLTextAreaElement | null = null;

/** Sets the composer's text field. Use this as the field's `ref`. */
export function setComposerField(element: HTMLTextAreaElement | null): void {
  field = element;
}

export const focusComposer = (): void => field?.focus({ preventScroll: true });

/** Inserts a text at the caret, or in place of a range, as if the user had typed it: Ctrl+Z removes it. */
export function typeIntoComposer(text: string, replaced?: TextRange): void {
  if (!field) return;
  focusComposer();
  if (replaced) field.setSelectionRange(replaced.start, replaced.end);
  if (text) document.execCommand('insertText', false, text);
  else if (field.selectionStart !== field.selectionEnd) document.execCommand('delete');
  field.scrollTop = field.scrollHeight;
}
