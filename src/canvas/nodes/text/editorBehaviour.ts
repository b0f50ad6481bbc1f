import {
  $createRangeSelection,
  $getRoot,
  $getSelection,
  $isRangeSelection,
  $setSelection,
  COMMAND_PRIORITY_HIGH,
  FORMAT_TEXT_COMMAND,
  type LexicalEditor,
  mergeRegister,
  PASTE_COMMAND,
} from 'lexical';
import { expandCapsules } from '@/canvas/model/mentions/capsules';
import type { Point } from '@/canvas/model/records';
import { caretAt } from '@/kit/caretAt';
import { $editorMarkdown, $markdownOfCopy, $nodesOfMarkdown } from './editorContent';

/** Tells the text whenever it has become another. Moving the caret is no change, nor is a half-typed syllable. */
export function watchMarkdown(editor: LexicalEditor, onChange: (markdown: string) => void): () => void {
  let known = editor.read($editorMarkdown);
  return editor.registerUpdateListener(({ editorState }) => {
    if (editor.isComposing()) return;
    const markdown = editorState.read($editorMarkdown);
    if (markdown === known) return;
    known = markdown;
    onChange(markdown);
  });
}

function $pasteAsText(event: Event): boolean {
  const clipboard = event instanceof ClipboardEvent ? event.clipboardData : null;
  if (!clipboard) return false;
  event.preventDefault();
  const copy = clipboard.getData('application/x-lexical-editor');
  const text =
    (copy.includes('"namespace":"text-node"') && $markdownOfCopy(copy)) ||
    clipboard.getData('text/plain').replaceAll('\r\n', '\n');
  const selection = $getSelection();
  // The kit puts a text that begins with an empty line behind the caret's line, and the line break is there twice.
  const beginsAnew = text.startsWith('\n') && $isRangeSelection(selection);
  if (beginsAnew) selection.insertParagraph();
  const rest = beginsAnew ? text.slice(1) : text;
  if (rest) $getSelection()?.insertNodes($nodesOfMarkdown(expandCapsules(rest)));
  return true;
}

/**
 * The kit gives other programs the bare words, without the numbers of a list. They get the lines as the node has them, and
 * of a single line the words.
 */
export function copyAsMarkdown(
  editor: LexicalEditor,
  { clipboardData }: Pick<ClipboardEvent, 'clipboardData'>,
) {
  const copy = clipboardData?.getData('application/x-lexical-editor');
  if (!copy || !clipboardData?.getData('text/plain').includes('\n')) return;
  let markdown: string | undefined;
  // The kit lets nodes be made only in an update. These nodes never join the editor's text.
  editor.update(() => (markdown = $markdownOfCopy(copy)), { discrete: true });
  if (markdown) clipboardData.setData('text/plain', markdown);
}

/** The editor must show nothing that its Markdown can't keep: foreign formats come in as their text. */
export function registerMarkdownLimits(editor: LexicalEditor): () => void {
  return mergeRegister(
    editor.registerCommand(PASTE_COMMAND, $pasteAsText, COMMAND_PRIORITY_HIGH),
    editor.registerCommand(
      FORMAT_TEXT_COMMAND,
      format => format !== 'bold' && format !== 'italic',
      COMMAND_PRIORITY_HIGH,
    ),
  );
}

export function placeCaret(editor: LexicalEditor, at: Point | undefined): void {
  const root = editor.getRootElement();
  root?.focus({ preventScroll: true });
  const caret = at && caretAt(at.x, at.y);
  editor.update(() => {
    if (!caret || !root?.contains(caret.node)) return void $getRoot().selectEnd();
    const range = document.createRange();
    range.setStart(caret.node, caret.offset);
    const selection = $createRangeSelection();
    selection.applyDOMRange(range);
    $setSelection(selection);
  });
}

/**
 * Editing ends when the focus or a press goes anywhere but to the node and its toolbar. The canvas keeps a press from
 * moving the focus, so that alone wouldn't tell. Another window in front, such as the colour picker, ends nothing.
 */
export function watchEditExit(
  editor: LexicalEditor,
  toolbar: { current: HTMLElement | null },
  onExit: () => void,
): () => void {
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };

  function exitUnlessOwn({ target }: Event) {
    const homes = [editor.getRootElement()?.closest('.react-flow__node'), toolbar.current];
    if (!(target instanceof Node) || homes.some(home => home?.contains(target))) return;
    // Confirms what an input method still holds.
    editor.getRootElement()?.blur();
    setTimeout(onExit);
  }

  window.addEventListener('pointerdown', exitUnlessOwn, options);
  window.addEventListener('focusin', exitUnlessOwn, options);
  return () => listening.abort();
}
