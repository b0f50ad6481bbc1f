import type { Rect } from '../geometry/points';
import type { TextBackground, TextParams } from './readText';

// All rectangles are relative to the text's anchor, on which the block is centred vertically.

export interface TextBlock {
  /** From the middle of the first line down to the anchor. */
  visualCenterOffset: number;
  height: number;
  maxWidth: number;
}

interface AlignedBlock {
  textAlign: TextParams['textAlign'];
  block: TextBlock;
}

interface BackedBlock extends AlignedBlock {
  background?: TextBackground | null;
  fontSizeRatio?: number;
}

/** Where a line or a block of that width starts. */
export function alignedLeft({
  textAlign,
  width,
}: {
  textAlign: TextParams['textAlign'];
  width: number;
}): number {
  return { left: 0, center: -width / 2, right: -width }[textAlign];
}

export function textBlockRect({ textAlign, block: { maxWidth: width, height } }: AlignedBlock): Rect {
  return { left: alignedLeft({ textAlign, width }), top: -height / 2, width, height };
}

/** Null when no background shows. */
export function textBackgroundRect({
  textAlign,
  block,
  background,
  fontSizeRatio = 1,
}: BackedBlock): Rect | null {
  if (!background?.enabled || !background.color || background.color === 'transparent') return null;
  const { left, top, width, height } = textBlockRect({ textAlign, block });
  const padX = background.paddingX * fontSizeRatio;
  const padY = background.paddingY * fontSizeRatio;
  return {
    left: left - padX + background.offsetX,
    top: top - padY + background.offsetY,
    width: width + 2 * padX,
    height: height + 2 * padY,
  };
}

/** Holds both the block and its background. */
export function textVisualRect(input: BackedBlock): Rect {
  const block = textBlockRect(input);
  const box = textBackgroundRect(input);
  if (!box) return block;
  const left = Math.min(block.left, box.left);
  const top = Math.min(block.top, box.top);
  return {
    left,
    top,
    width: Math.max(block.left + block.width, box.left + box.width) - left,
    height: Math.max(block.top + block.height, box.top + box.height) - top,
  };
}
