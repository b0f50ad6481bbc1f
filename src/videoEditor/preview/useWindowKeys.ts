import { useEffect, useEffectEvent } from 'react';
import { isComposingKey, isTypingTarget } from '@/kit/keys';
import { isAnyOverlayOpen } from '@/kit/overlays/overlayStack';

/** Takes these keys from the shortcuts, but not from a field, a menu or a dialog. */
export function useWindowKeys(effects: Record<string, () => void>): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const effect = effects[event.key];
    if (
      !effect ||
      event.defaultPrevented ||
      isComposingKey(event) ||
      isTypingTarget(event.target) ||
      isAnyOverlayOpen()
    )
      return;
    event.preventDefault();
    effect();
  });
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKeyDown(event);
    window.addEventListener('keydown', listener);
    return () => window.removeEventListener('keydown', listener);
  }, []);
}
