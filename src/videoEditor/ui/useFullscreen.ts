/*
 * Reads the full-screen state from the document itself, so leaving by the Escape key is noticed as
 * well. The state is true whichever element fills the screen, and toggling then leaves it instead
 * of entering with the container.
 */
import { type RefObject, useSyncExternalStore } from 'react';
import { editorLog } from '../log';

export interface Fullscreen {
  isFullscreen: boolean;
  toggleFullscreen(): void;
}

export function onFullscreenChange(listener: () => void): () => void {
  document.addEventListener('fullscreenchange', listener);
  return () => document.removeEventListener('fullscreenchange', listener);
}

export function useFullscreen({ containerRef }: { containerRef: RefObject<HTMLElement | null> }): Fullscreen {
  return {
    isFullscreen: useSyncExternalStore(onFullscreenChange, () => document.fullscreenElement !== null),
    toggleFullscreen() {
      const change = document.fullscreenElement
        ? document.exitFullscreen()
        : containerRef.current?.requestFullscreen();
      // There is no promise when the container isn't mounted; a refusal by the browser is only
      // logged.
      change?.catch(error => editorLog.warn('Full screen was refused:', error));
    },
  };
}
