interface DodgeInput {
  miniMapRect: { left: number; right: number } | null;
  viewportWidth: number;
  focusOffsetPx: number;
  /** The width of each of the editor's rails, at both sides of the window. */
  railWidth?: number;
  /** How far to the right of the middle the bar stands by itself. */
  aside?: number;
  /** The bar's width as drawn, with its scale. */
  barVisualWidth: number;
  collapsed: boolean;
}

const collapsedHandleWidth = 128;
const miniMapGap = 16;
const windowMargin = 8;

/** How far the floating bar steps aside for the minimap: to the right when positive. It never leaves the window. */
export function computeMiniMapDodge(input: DodgeInput): number {
  const { miniMapRect: map, railWidth = 0, aside = 0 } = input;
  const width = input.collapsed ? collapsedHandleWidth : input.barVisualWidth;
  if (!map || !(width > 0)) return 0;
  // The focus panel covers the window's right side: the bar must not step under it.
  const freeRight = input.viewportWidth - 2 * input.focusOffsetPx;
  const centre = freeRight / 2 + aside;
  const left = centre - width / 2;
  const right = left + width;
  const step = (needed: number, room: number) => Math.round(Math.max(0, Math.min(needed, room)));
  return (map.left + map.right) / 2 <= centre
    ? step(map.right + miniMapGap - left, freeRight - railWidth - windowMargin - right)
    : 0 - step(right - (map.left - miniMapGap), left - railWidth - windowMargin);
}
