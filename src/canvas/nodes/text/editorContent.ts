import { $createHorizontalRuleNode, $isHorizontalRuleNode } from '@lexical/extension';
import { $createListItemNode, $createListNode, $isListNode, type ListNode } from '@lexical/list';
import { $createHeadingNode, $isHeadingNode, type HeadingTagType } from '@lexical/rich-text';
import {
  $createParagraphNode,
  $createTextNode,
  $getRoot,
  $getState,
  $isElementNode,
  $isTextNode,
  $parseSerializedNode,
  $setState,
  createState,
  type LexicalNode,
  type SerializedLexicalNode,
} from 'lexical';
import { readMarkdown, type TextBlock, type TextRun, writeMarkdown } from './markdown';

const textState = (key: string) =>
  createState(key, { parse: value => (typeof value === 'string' ? value : '') });

const tokenSource = textState('source');
const bulletMarker = textState('marker');

function $nodeOfRun({ text, bold, italic, source }: TextRun): LexicalNode {
  const node = $createTextNode(text);
  if (bold) node.toggleFormat('bold');
  if (italic) node.toggleFormat('italic');
  if (source) $setState(node, tokenSource, source).setMode('token').toggleFormat('highlight');
  return node;
}

const $fill = (list: ListNode, items: TextRun[][]) =>
  list.append(...items.map(runs => $createListItemNode().append(...runs.map($nodeOfRun))));

function $nodeOfBlock(block: TextBlock): LexicalNode {
  switch (block.kind) {
    case 'paragraph':
      return $createParagraphNode().append(...block.runs.map($nodeOfRun));
    case 'heading':
      return $createHeadingNode(`h${block.level}` as HeadingTagType).append(...block.runs.map($nodeOfRun));
    case 'bullets':
      return $fill($setState($createListNode('bullet'), bulletMarker, block.marker), block.items);
    case 'numbers':
      return $fill($createListNode('number', block.start), block.items);
    case 'divider':
      return $createHorizontalRuleNode();
  }
}

export const $nodesOfMarkdown = (markdown: string) => readMarkdown(markdown).map($nodeOfBlock);

function $runsOf(node: LexicalNode): TextRun[] {
  if ($isElementNode(node)) return node.getChildren().flatMap($runsOf);
  const text = node.getTextContent();
  if (!$isTextNode(node)) return [{ text }];
  const source = (node.isToken() && $getState(node, tokenSource)) || undefined;
  return [{ text, source, bold: node.hasFormat('bold'), italic: node.hasFormat('italic') }];
}

function $blockOf(node: LexicalNode): TextBlock {
  if ($isHorizontalRuleNode(node)) return { kind: 'divider' };
  if ($isHeadingNode(node))
    return { kind: 'heading', level: Number(node.getTag().slice(1)), runs: $runsOf(node) };
  if (!$isListNode(node)) return { kind: 'paragraph', runs: $runsOf(node) };
  const items = node.getChildren().map($runsOf);
  if (node.getListType() === 'number') return { kind: 'numbers', start: node.getStart(), items };
  return { kind: 'bullets', marker: $getState(node, bulletMarker) || '-', items };
}

export const $editorMarkdown = () => writeMarkdown($getRoot().getChildren().map($blockOf));

/** The copied text as Markdown, without the styles and whatever else a clipboard may give its nodes. */
export function $markdownOfCopy(copy: string): string | undefined {
  try {
    const nodes = (JSON.parse(copy).nodes as SerializedLexicalNode[]).map($parseSerializedNode);
    // A piece of one line.
    if (nodes.every(node => $isTextNode(node)))
      return writeMarkdown([{ kind: 'paragraph', runs: nodes.flatMap($runsOf) }]);
    return writeMarkdown(nodes.map($blockOf));
  } catch {
    return undefined;
  }
}
