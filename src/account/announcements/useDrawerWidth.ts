import { type PointerEvent, useRef, useState } from 'react';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';

const usualWidth = 430;
const clamped = (width: number) => Math.round(Math.min(Math.max(width, 340), 760));

/** The width of a drawer at the left edge, and what its grip needs to change it. */
export function useDrawerWidth() {
  const [width, setWidth] = useState(() =>
    clamped(Number(readSetting(settingsKeys.announcementWidth)) || usualWidth),
  );
  const widthAtZero = useRef(0);
  function keep(chosen: number) {
    setWidth(chosen);
    writeSetting(settingsKeys.announcementWidth, String(chosen));
  }
  const grip = {
    onPointerDown({ currentTarget, pointerId, clientX }: PointerEvent) {
      currentTarget.setPointerCapture(pointerId);
      widthAtZero.current = width - clientX;
    },
    onPointerMove({ currentTarget, pointerId, clientX }: PointerEvent) {
      if (currentTarget.hasPointerCapture(pointerId)) setWidth(clamped(widthAtZero.current + clientX));
    },
    onLostPointerCapture: () => keep(width),
    onDoubleClick: () => keep(usualWidth),
  };
  return { width, grip };
}
