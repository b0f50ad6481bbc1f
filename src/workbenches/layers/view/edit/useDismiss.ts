import { type RefObject, useEffect, useEffectEvent, useRef } from 'react';
import { isComposingKey } from '@/kit/keys';
import { isAnyOverlayOpen } from '@/kit/overlays/overlayStack';
import { openLayerTool } from '../selection';

export const layerToolbarName = '图层工具栏';

/** Closes a panel at Escape, or at a press beside the panel and its toolbar, before other handlers see that press. */
export function useDismiss(close: () => void = openLayerTool): RefObject<HTMLDivElement | null> {
  const panel = useRef<HTMLDivElement>(null);
  const dismiss = useEffectEvent(close);
  useEffect(() => {
    function press({ target }: PointerEvent) {
      const isOwn =
        target instanceof Element &&
        (panel.current?.contains(target) || target.closest(`[aria-label="${layerToolbarName}"]`));
      // An open colour picker lies outside the panel, but belongs to it.
      if (!isOwn && !isAnyOverlayOpen()) dismiss();
    }
    function key(event: KeyboardEvent) {
      if (event.key !== 'Escape' || isComposingKey(event) || isAnyOverlayOpen()) return;
      event.preventDefault();
      event.stopPropagation();
      dismiss();
    }
    document.addEventListener('pointerdown', press, true);
    window.addEventListener('keydown', key, true);
    return () => {
      document.removeEventListener('pointerdown', press, true);
      window.removeEventListener('keydown', key, true);
    };
  }, []);
  return panel;
}
