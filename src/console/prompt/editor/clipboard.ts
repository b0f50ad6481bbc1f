import {
  $getSelection,
  $isRangeSelection,
  COMMAND_PRIORITY_HIGH,
  COPY_COMMAND,
  CUT_COMMAND,
  type LexicalEditor,
  mergeRegister,
  PASTE_COMMAND,
  PASTE_TAG,
} from 'lexical';
import { readablePromptText } from '@/canvas/model/mentions/parseMentions';

/** Other programs get what the user reads; another prompt editor finds the chips under this type. */
const promptType = 'application/x-tavrel-prompt';

export function registerPromptClipboard(editor: LexicalEditor): () => void {
  function copy(event: Event | null, cuts: boolean): boolean {
    const selection = $getSelection();
    if (!(event instanceof ClipboardEvent) || !$isRangeSelection(selection) || selection.isCollapsed())
      return false;
    event.preventDefault();
    const text = selection.getTextContent();
    event.clipboardData?.setData('text/plain', readablePromptText(text));
    event.clipboardData?.setData(promptType, text);
    if (cuts) selection.removeText();
    return true;
  }

  function paste(event: Event): boolean {
    const text = event instanceof ClipboardEvent && event.clipboardData?.getData(promptType);
    if (!text) return false;
    event.preventDefault();
    insertPastedText(editor, text);
    return true;
  }

  return mergeRegister(
    editor.registerCommand(COPY_COMMAND, event => copy(event, false), COMMAND_PRIORITY_HIGH),
    editor.registerCommand(CUT_COMMAND, event => copy(event, true), COMMAND_PRIORITY_HIGH),
    editor.registerCommand(PASTE_COMMAND, paste, COMMAND_PRIORITY_HIGH),
  );
}

function insertPastedText(editor: LexicalEditor, text: string): void {
  editor.update(() => $getSelection()?.insertRawText(text), { tag: PASTE_TAG });
}
