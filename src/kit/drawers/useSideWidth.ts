import { type PointerEvent, useEffect, useEffectEvent, useRef, useState } from 'react';
import { readSetting, type SettingsKey, writeSetting } from '@/common/settings';

/**
 * The width of a panel at the right edge. It is dragged by a grip on the panel's left side, and stored. The canvas keeps
 * a quarter of the window, or what `largestShare` leaves.
 */
export function useSideWidth(settingsKey: SettingsKey, largestShare = 0.75, defaultWidth = 440) {
  const clampWidth = (width: number) =>
    Math.round(Math.max(320, Math.min(width, largestShare * window.innerWidth)));
  const [width, setWidth] = useState(() => clampWidth(Number(readSetting(settingsKey)) || defaultWidth));
  const [drag, setDrag] = useState<{ x: number; width: number }>();
  const customWidth = useRef(width);

  const fitWindow = useEffectEvent(() => setWidth(clampWidth));
  useEffect(() => {
    const listener = () => fitWindow();
    window.addEventListener('resize', listener);
    return () => window.removeEventListener('resize', listener);
  }, []);

  function keep(next: number) {
    setWidth(next);
    setDrag(undefined);
    writeSetting(settingsKey, String(next));
  }

  // The loss of capture may be told after a double click, whose width it must not take back.
  function end() {
    if (!drag) return;
    if (width !== drag.width) customWidth.current = width;
    keep(width);
  }

  return {
    width,
    isResizing: drag !== undefined,
    gripHandlers: {
      onPointerDown(event: PointerEvent) {
        if (event.button !== 0) return;
        event.preventDefault();
        event.currentTarget.setPointerCapture?.(event.pointerId);
        setDrag({ x: event.clientX, width });
      },
      onPointerMove({ clientX }: PointerEvent) {
        if (drag) setWidth(clampWidth(drag.width + drag.x - clientX));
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
