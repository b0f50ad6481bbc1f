import type { PickerPosition } from './records';

export const columnWidth = 240;
export const rowHeight = 44;
export const labelHeight = 28;

const columnStep = 246;
const margin = 8;

/** A picker opens towards the larger half of the window. */
const opensAbove = (top: number, windowHeight: number) => top > windowHeight / 2;

/** The edge of the caret's line from which a picker opens, so that the line stays in view. */
export function positionAtLine({ top, bottom, left }: DOMRect): PickerPosition {
  return { left, top: opensAbove(top, innerHeight) ? top : bottom };
}

/** The picker's place above or below its line, as styles of a fixed element. */
export function placePicker(top: number, windowHeight: number, preferredHeight: number) {
  const isAbove = opensAbove(top, windowHeight);
  const maxHeight = Math.min(preferredHeight, (isAbove ? top : windowHeight - top) - 2 * margin);
  return isAbove ? { bottom: windowHeight - top + margin, maxHeight } : { top: top + margin, maxHeight };
}

/** Keeps a box of this width in the window. */
export function fitLeft(left: number, width: number, windowWidth: number): number {
  return Math.max(margin, Math.min(left, windowWidth - margin - width));
}

/**
 * The styles of the columns that fit side by side, which are the last ones. `deeper` describes those after the root:
 * each stands beside the row that opened it.
 */
export function placeColumns(
  { top, left }: PickerPosition,
  deeper: readonly { rowTop: number; entryCount: number }[],
  window: { width: number; height: number },
) {
  const root = placePicker(top, window.height, 360);
  const [ceiling, floor] = opensAbove(top, window.height)
    ? [margin, top - margin]
    : [top + margin, window.height - margin];
  const besideRows = deeper.map(({ rowTop, entryCount }) => {
    const height = Math.min(200, 36 + rowHeight * Math.max(1, entryCount));
    const columnTop = Math.max(ceiling, Math.min(rowTop, floor - height));
    return { top: columnTop, maxHeight: Math.min(root.maxHeight, floor - columnTop) };
  });
  const fitting = Math.max(
    1,
    Math.floor((window.width - 2 * margin + columnStep - columnWidth) / columnStep),
  );
  const shown = [root, ...besideRows].slice(-fitting);
  const firstLeft = fitLeft(left, columnStep * (shown.length - 1) + columnWidth, window.width);
  return shown.map((place, index) => ({
    ...place,
    left: firstLeft + columnStep * index,
    width: columnWidth,
  }));
}
