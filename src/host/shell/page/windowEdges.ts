import type { FrameBounds } from '@/common/bridge/windowApi';
import { smallestWindow } from './windowHabits';

/** Where the pointer takes hold, and which sides follow it: -1 is the left or upper one, 1 the other. */
const holds = [
  { x: 0, y: -1, cursor: 'ns-resize' },
  { x: 0, y: 1, cursor: 'ns-resize' },
  { x: -1, y: 0, cursor: 'ew-resize' },
  { x: 1, y: 0, cursor: 'ew-resize' },
  // Corners lie over the sides.
  { x: -1, y: -1, cursor: 'nwse-resize' },
  { x: 1, y: 1, cursor: 'nwse-resize' },
  { x: 1, y: -1, cursor: 'nesw-resize' },
  { x: -1, y: 1, cursor: 'nesw-resize' },
];

type Hold = (typeof holds)[number];
type SetBounds = (bounds: FrameBounds) => void;

const edge = '4px';
const corner = '12px';

/** The window's new place and length, in one direction, when a side has moved by `distance`. */
function stretch(side: number, start: number, length: number, distance: number, least: number) {
  const wanted = Math.max(length + side * distance, Math.min(least, length));
  return { start: side < 0 ? start + length - wanted : start, length: wanted };
}

function resizeFrom({ x, y }: Hold, down: PointerEvent, setBounds: SetBounds) {
  const { screenX: left, screenY: top, outerWidth, outerHeight } = window;
  return (move: PointerEvent) => {
    const across = stretch(x, left, outerWidth, move.screenX - down.screenX, smallestWindow.width);
    const upright = stretch(y, top, outerHeight, move.screenY - down.screenY, smallestWindow.height);
    setBounds({ left: across.start, top: upright.start, width: across.length, height: upright.length });
  };
}

function createHold(hold: Hold, setBounds: SetBounds): HTMLElement {
  const { x, y, cursor } = hold;
  const element = document.createElement('div');
  Object.assign(element.style, {
    position: 'fixed',
    zIndex: '2147483647',
    cursor,
    touchAction: 'none',
    left: x > 0 ? 'auto' : '0',
    right: x < 0 ? 'auto' : '0',
    top: y > 0 ? 'auto' : '0',
    bottom: y < 0 ? 'auto' : '0',
    width: x === 0 ? 'auto' : y === 0 ? edge : corner,
    height: y === 0 ? 'auto' : x === 0 ? edge : corner,
  });
  element.addEventListener('pointerdown', down => {
    if (down.button !== 0) return;
    element.setPointerCapture(down.pointerId);
    element.onpointermove = resizeFrom(hold, down, setBounds);
  });
  element.addEventListener('lostpointercapture', () => {
    element.onpointermove = null;
  });
  return element;
}

/** Lets the user resize a window whose frame is too thin to take hold of, or not there at all. */
export function resizeByEdges(setBounds: SetBounds): void {
  const elements = holds.map(hold => createHold(hold, setBounds));
  const follow = () => {
    // At the edge of the screen the pointer is meant for what the page shows there.
    const isWhole = window.outerWidth >= screen.availWidth && window.outerHeight >= screen.availHeight;
    for (const element of elements) element.hidden = isWhole;
  };
  window.addEventListener('resize', follow);
  window.addEventListener('DOMContentLoaded', () => {
    document.documentElement.append(...elements);
    follow();
  });
}
