import { type RefObject, useEffect, useEffectEvent } from 'react';
import { isComposingKey } from '@/kit/keys';

/**
 * A picker never has the focus, which stays in the text: it takes its keys before anything else sees them, and closes
 * at a press elsewhere.
 */
export function usePickerInput(
  picker: RefObject<HTMLElement | null>,
  keys: Record<string, (() => void) | undefined>,
  onClose: () => void,
): void {
  const takeKey = useEffectEvent((event: KeyboardEvent) => {
    const act = keys[event.key];
    if (!act || isComposingKey(event)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    act();
  });
  const closeWhenOutside = useEffectEvent(({ target }: PointerEvent) => {
    if (!(target instanceof Node && picker.current?.contains(target))) onClose();
  });
  useEffect(() => {
    const listening = new AbortController();
    const options = { capture: true, signal: listening.signal };
    window.addEventListener('keydown', event => takeKey(event), options);
    document.addEventListener('pointerdown', event => closeWhenOutside(event), options);
    return () => listening.abort();
  }, []);
}
