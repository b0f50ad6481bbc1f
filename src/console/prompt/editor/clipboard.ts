import {
  $addUpdateTag,
  $getSelection,
  $isRangeSelection,
  COMMAND_PRIORITY_HIGH,
  CONTROLLED_TEXT_INSERTION_COMMAND,
  COPY_COMMAND,
  CUT_COMMAND,
  DRAGSTART_COMMAND,
  DROP_COMMAND,
  type LexicalEditor,
  mergeRegister,
  PASTE_COMMAND,
  PASTE_TAG,
} from 'lexical';
import { readablePromptText } from '@/canvas/model/mentions/parseMentions';
import { chipAround } from './caret';

/** The hidden marks that an editor's text may hold: those of a prompt or of a script. Other texts are only words. */
export type ChipMarks = 'prompt' | 'script';

interface Taken {
  readable: string;
  text: string;
  marks?: ChipMarks;
}

/** Other programs get what the user reads; an editor of this page that knows the same marks finds the chips here. */
let copied: Taken = { readable: '', text: '' };
let dragged = copied;

const taken = (text: string, marks: ChipMarks | undefined): Taken => ({
  readable: readablePromptText(text),
  text,
  marks,
});

/** Notes what is being copied, and answers it as the clipboard gets it. */
export function copyPromptText(text: string, marks: ChipMarks | undefined): string {
  copied = taken(text, marks);
  return copied.readable;
}

/**
 * Text from outside as an editor may take it. Anybody can write the marks of a chip, which shows another text than it
 * sends: only this page's own are taken.
 */
function promptOf(given: string, own: Taken, marks: ChipMarks | undefined): string {
  const text = given.replace(/\r\n?/g, '\n');
  return marks && marks === own.marks && text === own.readable ? own.text : readablePromptText(text);
}

export const promptOfClipboard = (given: string, marks: ChipMarks | undefined): string =>
  promptOf(given, copied, marks);

/** Lets text that is copied, dragged and pasted keep its chips. */
export function registerPromptClipboard(editor: LexicalEditor, marks: ChipMarks | undefined): () => void {
  function selectedText(): string {
    const selection = $getSelection();
    return $isRangeSelection(selection) ? selection.getTextContent() : '';
  }

  function copy(event: Event | null, cuts: boolean): boolean {
    const text = selectedText();
    if (!(event instanceof ClipboardEvent) || !text) return false;
    event.preventDefault();
    event.clipboardData?.setData('text/plain', copyPromptText(text, marks));
    const selection = $getSelection();
    if (cuts && $isRangeSelection(selection)) selection.removeText();
    return true;
  }

  function take(event: Event | string): boolean {
    if (typeof event === 'string') return false;
    const [content, own] =
      event instanceof ClipboardEvent
        ? [event.clipboardData, copied]
        : [(event as InputEvent).dataTransfer, dragged];
    const text = promptOf(content?.getData('text/plain') ?? '', own, marks);
    if (!text) return false;
    event.preventDefault();
    insertPastedText(editor, text);
    return true;
  }

  function startDrag({ target, dataTransfer }: DragEvent): boolean {
    dragged = taken(chipAround(target) ? '' : selectedText(), marks);
    if (dragged.text) dataTransfer?.setData('text/plain', dragged.readable);
    return false;
  }

  let passedOn: DragEvent | undefined;

  /** The editor kit moves dragged text as it reads: it gets the text with its marks. */
  function drop(event: DragEvent): boolean {
    const { dataTransfer, clientX, clientY } = event;
    const given = dataTransfer?.getData('text/plain');
    if (!dataTransfer || !given || event === passedOn) return false;
    const withMarks = new DataTransfer();
    for (const type of dataTransfer.types) withMarks.setData(type, dataTransfer.getData(type));
    withMarks.setData('text/plain', promptOf(given, dragged, marks));
    passedOn = new DragEvent('drop', { dataTransfer: withMarks, clientX, clientY });
    if (!editor.dispatchCommand(DROP_COMMAND, passedOn)) return false;
    event.preventDefault();
    $addUpdateTag(PASTE_TAG);
    return true;
  }

  return mergeRegister(
    editor.registerCommand(COPY_COMMAND, event => copy(event, false), COMMAND_PRIORITY_HIGH),
    editor.registerCommand(CUT_COMMAND, event => copy(event, true), COMMAND_PRIORITY_HIGH),
    editor.registerCommand(PASTE_COMMAND, take, COMMAND_PRIORITY_HIGH),
    editor.registerCommand(DRAGSTART_COMMAND, startDrag, COMMAND_PRIORITY_HIGH),
    editor.registerCommand(DROP_COMMAND, drop, COMMAND_PRIORITY_HIGH),
    // Text that is dropped from elsewhere.
    editor.registerCommand(CONTROLLED_TEXT_INSERTION_COMMAND, take, COMMAND_PRIORITY_HIGH),
  );
}

function insertPastedText(editor: LexicalEditor, text: string): void {
  editor.update(() => $getSelection()?.insertRawText(text), { tag: PASTE_TAG });
}
