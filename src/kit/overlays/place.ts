export type Placement = 'top' | 'bottom' | 'left' | 'right';

/** A rectangle in window coordinates; a `DOMRect` is one. */
export interface Edges {
  top: number;
  right: number;
  bottom: number;
  left: number;
}

export const overlap = (a: Edges, b: Edges): boolean =>
  a.right > b.left && a.left < b.right && a.bottom > b.top && a.top < b.bottom;

interface Size {
  width: number;
  height: number;
}

interface Position {
  left: number;
  top: number;
}

/** The distance that overlays keep from the edges of the window. */
const margin = 8;

function clampBetween(value: number, start: number, end: number, size: number): number {
  const first = start + margin;
  return Math.min(Math.max(value, first), Math.max(first, end - size - margin));
}

/** Beside the anchor, never on another side than asked, and inside the bounds when there are any. */
export function placePopover(
  anchor: Edges,
  { width, height }: Size,
  {
    placement,
    align,
    gap,
    bounds,
  }: { placement: Placement; align: 'start' | 'center' | 'end'; gap: number; bounds?: Edges },
): Position {
  const alignedLeft = {
    start: anchor.left,
    center: (anchor.left + anchor.right - width) / 2,
    end: anchor.right - width,
  }[align];
  const wanted = {
    bottom: { left: alignedLeft, top: anchor.bottom + gap },
    top: { left: alignedLeft, top: anchor.top - gap - height },
    right: { left: anchor.right + gap, top: anchor.top },
    left: { left: anchor.left - gap - width, top: anchor.top },
  }[placement];
  if (!bounds) return wanted;
  return {
    left: clampBetween(wanted.left, bounds.left, bounds.right, width),
    top: clampBetween(wanted.top, bounds.top, bounds.bottom, height),
  };
}

const opposite = { top: 'bottom', bottom: 'top', left: 'right', right: 'left' } as const;

/** Centred beside the anchor; on the other side when only that one has room. */
export function placeTooltip(
  anchor: Edges,
  { width, height }: Size,
  { placement, gap, window }: { placement: Placement; gap: number; window: Size },
): Position {
  const before = { top: anchor.top - gap - height, left: anchor.left - gap - width };
  const after = { bottom: anchor.bottom + gap, right: anchor.right + gap };
  const fits = {
    top: before.top >= margin,
    left: before.left >= margin,
    bottom: after.bottom + height + margin <= window.height,
    right: after.right + width + margin <= window.width,
  };
  const side = !fits[placement] && fits[opposite[placement]] ? opposite[placement] : placement;
  if (side === 'top' || side === 'bottom') {
    const centred = (anchor.left + anchor.right - width) / 2;
    return { left: clampBetween(centred, 0, window.width, width), top: { ...before, ...after }[side] };
  }
  const centred = (anchor.top + anchor.bottom - height) / 2;
  return { left: { ...before, ...after }[side], top: clampBetween(centred, 0, window.height, height) };
}
