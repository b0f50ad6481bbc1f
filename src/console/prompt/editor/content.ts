import {
  $createLineBreakNode,
  $createParagraphNode,
  $createTextNode,
  $getRoot,
  $getSelection,
  $isElementNode,
  $isRangeSelection,
  $isTextNode,
  type LexicalNode,
  type NodeKey,
} from 'lexical';
import type { PromptToken } from '../text/tokens';
import { ChipNode, PromptCapsuleNode, PromptMentionNode, PromptTimeSpanNode } from './chipNodes';

/** All functions here run inside an update or a read of the editor. The whole prompt is one paragraph. */

function lineNodes(text: string): LexicalNode[] {
  return text
    .split('\n')
    .flatMap((line, index) => [
      ...(index > 0 ? [$createLineBreakNode()] : []),
      ...(line ? [$createTextNode(line)] : []),
    ]);
}

export function buildEditorContent(tokens: readonly PromptToken[]): void {
  let mentionIndex = 0;
  const nodes = tokens.flatMap(token => {
    if (token.isCapsule) return new PromptCapsuleNode(token);
    if (token.timeSpan) return new PromptTimeSpanNode(token);
    if (token.isMention) return new PromptMentionNode({ ...token, mentionIndex: mentionIndex++ });
    return lineNodes(token.text);
  });
  $getRoot()
    .clear()
    .append($createParagraphNode().append(...nodes));
}

function inlineNodes(): LexicalNode[] {
  const paragraph = $getRoot().getFirstChild();
  return $isElementNode(paragraph) ? paragraph.getChildren() : [];
}

/** An offset inside a chip means behind it. */
export function placeCaretAtOffset(offset: number): void {
  let remaining = Math.max(0, offset);
  for (const node of inlineNodes()) {
    const length = node.getTextContentSize();
    if ($isTextNode(node) && remaining <= length) return void node.select(remaining, remaining);
    if (remaining === 0) return void node.selectPrevious();
    remaining = Math.max(0, remaining - length);
  }
  $getRoot().selectEnd();
}

/**
 * The end of the selection; nothing without one. It is read from the editor's own state: asking the page would make it
 * lay out the whole text at every key.
 */
export function readCaretOffset(): number | undefined {
  const selection = $getSelection();
  if (!$isRangeSelection(selection)) return undefined;
  const { key, type, offset } = selection.isBackward() ? selection.anchor : selection.focus;
  const nodes = inlineNodes();
  const place = type === 'text' ? nodes.findIndex(node => node.getKey() === key) : offset;
  const before = nodes.slice(0, place).reduce((sum, node) => sum + node.getTextContentSize(), 0);
  return type === 'text' ? before + offset : before;
}

export interface PlacedChip {
  key: NodeKey;
  token: PromptToken;
}

/** The chips with the offsets that they have now. */
export function readChips(): PlacedChip[] {
  let end = 0;
  return inlineNodes().flatMap(node => {
    const start = end;
    end += node.getTextContentSize();
    return node instanceof ChipNode ? { key: node.getKey(), token: { ...node.token, start, end } } : [];
  });
}
