import { caretAt } from '@/kit/caretAt';
import type { TextRange } from '../text/edits';

/** Places in the editor's elements as offsets in the prompt. */

export function chipAround(node: EventTarget | null): HTMLElement | null {
  const element = node instanceof Text ? node.parentElement : node;
  return element instanceof Element ? element.closest('[data-prompt-token-type]') : null;
}

function lengthOf(node: Node): number {
  if (node instanceof Text) return node.length;
  if (!(node instanceof HTMLElement)) return 0;
  if (node.dataset.promptTokenText !== undefined) return node.dataset.promptTokenText.length;
  // The editor kit ends some lines with a break of its own, only so that the caret can stand there.
  if (node instanceof HTMLBRElement) return 'lexicalManagedLinebreak' in node.dataset ? 0 : 1;
  return lengthOfAll([...node.childNodes]);
}

const lengthOfAll = (nodes: Node[]) => nodes.reduce((sum, node) => sum + lengthOf(node), 0);

function offsetBefore(root: Node, node: Node): number {
  let offset = 0;
  for (let at: Node | null = node; at && at !== root; at = at.parentNode) {
    for (let sibling = at.previousSibling; sibling; sibling = sibling.previousSibling)
      offset += lengthOf(sibling);
  }
  return offset;
}

/** The caret's place at a clicked chip: before its left half, else behind the chip and the blank that follows. */
export function offsetOfChip(root: Node, chip: HTMLElement, pointerX = Number.POSITIVE_INFINITY): number {
  const start = offsetBefore(root, chip);
  const { left, width } = chip.getBoundingClientRect();
  if (pointerX < left + width / 2) return start;
  const next = chip.nextSibling;
  const hasBlank = !chipAround(next) && /^\s/.test(next?.textContent ?? '');
  return start + lengthOf(chip) + Number(hasBlank);
}

export function offsetOfPosition(root: Node, node: Node | null, offset: number): number {
  if (!node || !root.contains(node)) return 0;
  const chip = chipAround(node);
  if (chip) return offsetOfChip(root, chip);
  const within = node instanceof Text ? offset : lengthOfAll([...node.childNodes].slice(0, offset));
  return offsetBefore(root, node) + within;
}

export function offsetAtPointer(root: Node, x: number, y: number): number | undefined {
  const chip = chipAround(document.elementFromPoint(x, y));
  if (chip && root.contains(chip)) return offsetOfChip(root, chip, x);
  const place = caretAt(x, y);
  return place && root.contains(place.node) ? offsetOfPosition(root, place.node, place.offset) : undefined;
}

/** The selected range of the prompt; nothing while the selection reaches out of the editor or into a chip. */
export function readSelectionOffsets(root: Node): TextRange | undefined {
  const selection = getSelection();
  if (!selection?.rangeCount) return undefined;
  const { startContainer, startOffset, endContainer, endOffset } = selection.getRangeAt(0);
  if ([startContainer, endContainer].some(node => !root.contains(node) || chipAround(node))) return undefined;
  const end = offsetOfPosition(root, endContainer, endOffset);
  return { start: selection.isCollapsed ? end : offsetOfPosition(root, startContainer, startOffset), end };
}
