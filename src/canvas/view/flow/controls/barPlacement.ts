import { clamp } from '@/common/numbers';

export const barBaseLeft = 14;
export const defaultBarBottom = 24;

const rightMargin = 28;
const gap = 8;

export interface BarRoom {
  canvasWidth: number;
  barWidth: number;
  toggleWidth: number;
  /** The console's edges in the canvas, when it lies in the same band as the bar. */
  dock?: { left: number; right: number };
}

/** How far right the bar may stand. Its toggle jumps to the nearer side of the console rather than lie under it. */
export function clampBarOffset(
  requested: number,
  { canvasWidth, barWidth, toggleWidth, dock }: BarRoom,
): number {
  if (canvasWidth === 0) return requested;
  const largest = Math.max(0, canvasWidth - barWidth - rightMargin);
  const offset = clamp(requested, 0, largest);
  if (!dock || toggleWidth === 0) return offset;
  const [before, after] = [dock.left - gap - toggleWidth - barBaseLeft, dock.right + gap - barBaseLeft];
  if (offset <= before || offset >= after) return offset;
  const nearerFirst = offset - before <= after - offset ? [before, after] : [after, before];
  return nearerFirst.find(side => side >= 0 && side <= largest) ?? offset;
}

/** Where a panel stands that opens from the bar: just above it, and inside the canvas. */
export function dockedPanelPosition(
  bar: { left: number; bottom: number; height: number },
  panel: { width: number; height: number },
  canvas: { width: number; height: number },
) {
  return {
    left: Math.round(clamp(bar.left, 0, canvas.width - panel.width - barBaseLeft)),
    bottom: Math.round(clamp(bar.bottom + bar.height + gap, defaultBarBottom, canvas.height - panel.height)),
  };
}
