import { INSERT_HORIZONTAL_RULE_COMMAND } from '@lexical/extension';
import {
  $isListNode,
  INSERT_ORDERED_LIST_COMMAND,
  INSERT_UNORDERED_LIST_COMMAND,
  REMOVE_LIST_COMMAND,
} from '@lexical/list';
import { $createHeadingNode, $isHeadingNode } from '@lexical/rich-text';
import { $setBlocksType } from '@lexical/selection';
import {
  $createParagraphNode,
  $getSelection,
  $isRangeSelection,
  FORMAT_TEXT_COMMAND,
  type LexicalEditor,
} from 'lexical';

export interface FormatState {
  bold: boolean;
  italic: boolean;
  /** "paragraph", a heading's tag, "ul" or "ol". */
  block: string;
}

export const plainFormat: FormatState = { bold: false, italic: false, block: 'paragraph' };

/** The formats at the selection; nothing while that is no range of text. */
export function $readFormatState(): FormatState | undefined {
  const selection = $getSelection();
  if (!$isRangeSelection(selection)) return undefined;
  const anchor = selection.anchor.getNode();
  const top = anchor.getTopLevelElement() ?? anchor;
  const block = $isListNode(top) || $isHeadingNode(top) ? top.getTag() : top.getType();
  return { block, bold: selection.hasFormat('bold'), italic: selection.hasFormat('italic') };
}

interface FormatControl {
  text: string;
  title: string;
  isPressed?(state: FormatState): boolean;
  apply(editor: LexicalEditor, isPressed: boolean): void;
}

function setBlocks(editor: LexicalEditor, heading?: 'h1' | 'h2' | 'h3') {
  editor.update(() => {
    const selection = $getSelection();
    if (!$isRangeSelection(selection)) return;
    $setBlocksType(selection, () => (heading ? $createHeadingNode(heading) : $createParagraphNode()));
  });
}

const heading = (level: 1 | 2 | 3): FormatControl => ({
  text: `H${level}`,
  title: `标题 ${level}`,
  isPressed: ({ block }) => block === `h${level}`,
  apply: (editor, isPressed) => setBlocks(editor, isPressed ? undefined : `h${level}`),
});

const emphasis = (format: 'bold' | 'italic', text: string, title: string): FormatControl => ({
  text,
  title,
  isPressed: state => state[format],
  apply: editor => editor.dispatchCommand(FORMAT_TEXT_COMMAND, format),
});

const listCommands = { ul: INSERT_UNORDERED_LIST_COMMAND, ol: INSERT_ORDERED_LIST_COMMAND };

const list = (tag: 'ul' | 'ol', text: string, title: string): FormatControl => ({
  text,
  title,
  isPressed: ({ block }) => block === tag,
  apply: (editor, isPressed) =>
    editor.dispatchCommand(isPressed ? REMOVE_LIST_COMMAND : listCommands[tag], undefined),
});

/** The format buttons, in the groups in which the toolbar shows them. */
export const formatControls: Record<string, FormatControl[]> = {
  blocks: [
    heading(1),
    heading(2),
    heading(3),
    {
      text: '¶',
      title: '正文',
      isPressed: ({ block }) => block === 'paragraph',
      apply: editor => setBlocks(editor),
    },
  ],
  emphasis: [emphasis('bold', 'B', '加粗'), emphasis('italic', 'I', '斜体')],
  structure: [
    list('ul', '•', '无序列表'),
    list('ol', '1.', '有序列表'),
    {
      text: '—',
      title: '分隔线',
      apply: editor => editor.dispatchCommand(INSERT_HORIZONTAL_RULE_COMMAND, undefined),
    },
  ],
};
