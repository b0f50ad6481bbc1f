import { isComposingKey, isTypingTarget } from '@/kit/keys';
import { isAnyOverlayOpen } from '@/kit/overlays/overlayStack';
import { useKeyPress } from '@/kit/useKeyPress';

/** Takes these keys from the shortcuts, but not from a field, a menu or a dialog. */
export function useWindowKeys(effects: Record<string, () => void>): void {
  useKeyPress(event => {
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
}
