import {
  type MouseEvent as ReactMouseEvent,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useState,
} from 'react';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';
import { coverPlaces, coversMoved, onCoversMoved, wholeCanvas } from '@/kit/covers/covers';
import { barBaseLeft, clampBarOffset, defaultBarBottom } from './barPlacement';

const readOffset = () => Number.parseInt(readSetting(settingsKeys.canvasControlsOffset) ?? '', 10) || 0;
const storeOffset = (offset: number) => writeSetting(settingsKeys.canvasControlsOffset, String(offset));

const consolePlace = () => coverPlaces('console')[0];

function allowedOffset(requested: number, bar: HTMLElement): number {
  const canvas = wholeCanvas();
  const own = bar.getBoundingClientRect();
  const other = consolePlace();
  const isInBand = other && other.top < own.bottom && own.top < other.bottom;
  const offset = clampBarOffset(requested, {
    canvasWidth: canvas.right - canvas.left,
    barWidth: own.width,
    toggleWidth: bar.querySelector<HTMLElement>('.ctl-toggle')?.offsetWidth ?? 0,
    dock: isInBand ? { left: other.left - canvas.left, right: other.right - canvas.left } : undefined,
  });
  return Math.round(offset);
}

/** The bar's lower edge lines up with the console's. */
function bottomOffset(): number {
  const other = consolePlace();
  return other ? Math.max(24, Math.round(wholeCanvas().bottom - other.bottom)) : defaultBarBottom;
}

/**
 * Where the console leaves no room beside it, the bar stands on top of the console. Answers the bar's height there. What
 * else stands on the console, or in the place of a folded one, begins to the right of the bar.
 */
function stepOntoConsole(bar: HTMLElement): number | undefined {
  const room = wholeCanvas();
  const other = consolePlace();
  const reach = room.left + barBaseLeft + bar.offsetWidth + 8;
  const hasRoom = other !== undefined && other.left >= reach;
  document.documentElement.style.setProperty('--canvas-controls-reach', `${hasRoom ? 0 : reach}px`);
  return other && !hasRoom ? Math.round(room.bottom - other.top + 8) : undefined;
}

/** Where the control bar stands. The user drags it sideways, and finds it there again. */
export function useBarPlacement(bar: RefObject<HTMLElement | null>, isCollapsed: boolean) {
  const [offset, setOffset] = useState(readOffset);
  const [bottom, setBottom] = useState(defaultBarBottom);
  const [dragStart, setDragStart] = useState<{ x: number; offset: number }>();

  // biome-ignore lint/correctness/useExhaustiveDependencies: collapsing changes the bar's width
  useLayoutEffect(() => {
    const element = bar.current;
    if (!element) return;
    function place(element: HTMLElement) {
      const onConsole = stepOntoConsole(element);
      setBottom(onConsole ?? bottomOffset());
      const allowed = onConsole === undefined ? allowedOffset(readOffset(), element) : 0;
      setOffset(allowed);
      // Were the old place kept, the bar would follow a console that makes way for the minimap.
      if (onConsole === undefined) storeOffset(allowed);
    }
    place(element);
    return onCoversMoved(() => place(element));
  }, [bar, isCollapsed]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: others keep clear of the bar, wherever it stands
  useEffect(coversMoved, [offset, bottom]);

  useEffect(() => {
    const element = bar.current;
    if (!dragStart || !element) return;
    const start = dragStart;
    let last = start.offset;
    const follow = ({ clientX }: MouseEvent) => {
      last = allowedOffset(start.offset + clientX - start.x, element);
      setOffset(last);
    };
    const listening = new AbortController();
    const { signal } = listening;
    window.addEventListener('mousemove', follow, { signal });
    for (const end of ['mouseup', 'blur'])
      window.addEventListener(end, () => setDragStart(undefined), { signal });
    const { cursor, userSelect } = document.body.style;
    Object.assign(document.body.style, { cursor: 'grabbing', userSelect: 'none' });
    return () => {
      listening.abort();
      Object.assign(document.body.style, { cursor, userSelect });
      storeOffset(last);
    };
  }, [bar, dragStart]);

  const startDrag = ({ clientX }: ReactMouseEvent) => setDragStart({ x: clientX, offset });
  return { offset, bottom, isDragging: dragStart !== undefined, startDrag };
}
