import {
  $getSelection,
  $isRangeSelection,
  COMMAND_PRIORITY_HIGH,
  CONTROLLED_TEXT_INSERTION_COMMAND,
  COPY_COMMAND,
  CUT_COMMAND,
  type LexicalEditor,
  mergeRegister,
  PASTE_COMMAND,
  PASTE_TAG,
} from 'lexical';
import { expandCapsules } from '@/canvas/model/mentions/capsules';
import { readablePromptText } from '@/canvas/model/mentions/parseMentions';

/** Other programs get what the user reads; a prompt editor of this page finds the chips here. */
let copied = { readable: '', text: '' };

/**
 * Text of the clipboard as a prompt may take it. Anybody can write the marks of a chip, which shows another text than it
 * sends: only this page's own are taken.
 */
export function promptOfClipboard(given: string): string {
  const text = given.replace(/\r\n?/g, '\n');
  return text && text === copied.readable ? copied.text : expandCapsules(text);
}

export function registerPromptClipboard(editor: LexicalEditor): () => void {
  function copy(event: Event | null, cuts: boolean): boolean {
    const selection = $getSelection();
    if (!(event instanceof ClipboardEvent) || !$isRangeSelection(selection) || selection.isCollapsed())
      return false;
    event.preventDefault();
    const text = selection.getTextContent();
    copied = { readable: readablePromptText(text), text };
    event.clipboardData?.setData('text/plain', copied.readable);
    if (cuts) selection.removeText();
    return true;
  }

  function take(event: Event | string): boolean {
    if (typeof event === 'string') return false;
    const content =
      event instanceof ClipboardEvent ? event.clipboardData : (event as InputEvent).dataTransfer;
    const text = promptOfClipboard(content?.getData('text/plain') ?? '');
    if (!text) return false;
    event.preventDefault();
    insertPastedText(editor, text);
    return true;
  }

  return mergeRegister(
    editor.registerCommand(COPY_COMMAND, event => copy(event, false), COMMAND_PRIORITY_HIGH),
    editor.registerCommand(CUT_COMMAND, event => copy(event, true), COMMAND_PRIORITY_HIGH),
    editor.registerCommand(PASTE_COMMAND, take, COMMAND_PRIORITY_HIGH),
    // Text that is dropped.
    editor.registerCommand(CONTROLLED_TEXT_INSERTION_COMMAND, take, COMMAND_PRIORITY_HIGH),
  );
}

function insertPastedText(editor: LexicalEditor, text: string): void {
  editor.update(() => $getSelection()?.insertRawText(text), { tag: PASTE_TAG });
}
