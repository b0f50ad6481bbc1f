import { type PointerEvent, useEffect, useEffectEvent, useRef, useState } from 'react';
import { readSetting, type SettingsKey, writeSetting } from '@/common/settings';

interface SideWidthOptions {
  /** The share of the window that the panel takes at most, also while it is widened; the canvas keeps the rest. */
  largestShare?: number;
  /** The panel's width until the user drags it. */
  usualWidth?: number;
  /** Widens the panel for a while, in pixels. */
  boost?: number;
}

/** The width of a panel at the right edge. It is dragged by a grip, a child of the panel at its left side, and stored. */
export function useSideWidth(
  settingsKey: SettingsKey,
  { largestShare, usualWidth: defaultWidth = 440, boost = 0 }: SideWidthOptions = {},
) {
  const clampWidth = (width: number) =>
    Math.round(Math.max(320, Math.min(width, (largestShare ?? 0.75) * window.innerWidth)));
  const withBoost = (width: number) =>
    boost > 0 ? Math.min(width + boost, (largestShare ?? 0.9) * window.innerWidth) : width;
  const [width, setWidth] = useState(() => clampWidth(Number(readSetting(settingsKey)) || defaultWidth));
  const [isResizing, setResizing] = useState(false);
  const drag = useRef<{ x: number; from: number; width: number }>(undefined);
  const customWidth = useRef(width);

  const fitWindow = useEffectEvent(() => setWidth(clampWidth));
  useEffect(() => {
    const listener = () => fitWindow();
    window.addEventListener('resize', listener);
    return () => window.removeEventListener('resize', listener);
  }, []);

  function keep(next: number) {
    setWidth(next);
    writeSetting(settingsKey, String(next));
  }

  // The loss of capture is told after a release, too.
  function end() {
    if (!drag.current) return;
    const { from, width: next } = drag.current;
    drag.current = undefined;
    setResizing(false);
    if (next !== from) customWidth.current = next;
    keep(next);
  }

  return {
    width: withBoost(width),
    isResizing,
    gripHandlers: {
      onPointerDown(event: PointerEvent) {
        if (event.button !== 0) return;
        event.preventDefault();
        event.currentTarget.setPointerCapture?.(event.pointerId);
        drag.current = { x: event.clientX, from: width, width };
        setResizing(true);
      },
      /** Only the panel itself follows each move: all else is drawn anew when the grip is let go. */
      onPointerMove({ clientX, currentTarget }: PointerEvent) {
        const panel = currentTarget.parentElement;
        if (!drag.current || !panel) return;
        const { x, from } = drag.current;
        drag.current.width = clampWidth(from + x - clientX);
        panel.style.width = `${withBoost(drag.current.width)}px`;
      },
      onPointerUp: end,
      onLostPointerCapture: end,
      /** Between the default and the last width of the user's own. */
      onDoubleClick() {
        const isDefault = width === clampWidth(defaultWidth);
        if (!isDefault) customWidth.current = width;
        keep(clampWidth(isDefault ? customWidth.current : defaultWidth));
      },
    },
  };
}
