import { useMemo } from 'react';

/** Where what floats is drawn. In full screen, nothing outside the full-screen element can be seen. */
export function overlayRoot(): Element {
  const shown = document.fullscreenElement;
  return shown && !shown.matches('video, canvas, iframe') ? shown : document.body;
}

/** The root of the moment of opening: a move would mount the content anew, and it may itself be what fills the screen. */
export function useOverlayRoot(isShown: boolean): Element {
  return useMemo(() => (isShown ? overlayRoot() : document.body), [isShown]);
}
