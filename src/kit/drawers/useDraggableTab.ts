/*
 * Keeps a tab's top in state, moves it with the pointer and stores it when a drag ends. `press`
 * holds the starting point between pointer down and release, and `swallowsClick` carries the news
 * of a drag on to the click after it. The caller must therefore attach `ref`, spread
 * `dragHandlers` and ask `shouldHandleClick` in its click handler.
 */
import { type PointerEvent, useEffect, useRef, useState } from 'react';
import { readSetting, type SettingsKey, writeSetting } from '@/common/settings';

/** A press that moves less than this is a click. */
const dragThreshold = 4;
const edgeMargin = 8;

function readTop(key: SettingsKey, defaultTop: number): number {
  // A missing setting becomes 0 and unreadable text NaN; both lead to the default.
  const stored = Number(readSetting(key));
  return Number.isFinite(stored) && stored > 0 ? stored : defaultTop;
}

function clampTop(top: number, tab: HTMLElement | null): number {
  const container = tab?.offsetParent;
  if (!tab || !container) return top;
  // In a container 600 high, a tab of 40 gets at most 552. If there is too little room, the upper
  // margin wins.
  return Math.max(edgeMargin, Math.min(top, container.clientHeight - tab.offsetHeight - edgeMargin));
}

/** A tab at an edge that the user can drag up and down, and finds there again. */
export function useDraggableTab(settingsKey: SettingsKey, defaultTop: number) {
  const ref = useRef<HTMLButtonElement>(null);
  const [top, setTop] = useState(() => readTop(settingsKey, defaultTop));
  const [dragging, setDragging] = useState(false);
  const press = useRef<{ y: number; top: number; moved: boolean }>(undefined);
  const swallowsClick = useRef(false);

  // The stored top may come from a taller window.
  useEffect(() => {
    const keepInside = () => setTop(now => clampTop(now, ref.current));
    keepInside();
    window.addEventListener('resize', keepInside);
    return () => window.removeEventListener('resize', keepInside);
  }, []);

  function end() {
    if (press.current?.moved) {
      setDragging(false);
      swallowsClick.current = true;
      writeSetting(settingsKey, String(top));
    }
    // Release and loss of capture both end here; the second finds no press and does nothing.
    press.current = undefined;
  }

  return {
    top,
    dragging,
    ref,
    dragHandlers: {
      onPointerDown({ button, clientY, currentTarget, pointerId }: PointerEvent) {
        if (button !== 0) return;
        swallowsClick.current = false;
        press.current = { y: clientY, top, moved: false };
        currentTarget.setPointerCapture?.(pointerId);
      },
      onPointerMove({ clientY }: PointerEvent) {
        const start = press.current;
        if (!start) return;
        const offset = clientY - start.y;
        // Once moved, the press stays a drag, even back near its start.
        if (!start.moved && Math.abs(offset) < dragThreshold) return;
        start.moved = true;
        setDragging(true);
        setTop(clampTop(start.top + offset, ref.current));
      },
      onPointerUp: end,
      onLostPointerCapture: end,
    },
    /** False once, for the click that ends a drag. */
    shouldHandleClick(): boolean {
      const isClick = !swallowsClick.current;
      swallowsClick.current = false;
      return isClick;
    },
  };
}
