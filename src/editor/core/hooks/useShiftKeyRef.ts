import { type RefObject, useEffect, useRef } from 'react';

/** True while Shift is held. Gestures read it as they run, without a render. */
export function useShiftKeyRef(): RefObject<boolean> {
  const isHeld = useRef(false);
  useEffect(() => {
    const listening = new AbortController();
    const options = { signal: listening.signal, capture: true };
    const follow = (event: KeyboardEvent) => {
      if (event.key === 'Shift') isHeld.current = event.type === 'keydown';
    };
    // The key may be let go in another window, and nothing would tell us.
    const release = () => {
      isHeld.current = false;
    };
    document.addEventListener('keydown', follow, options);
    document.addEventListener('keyup', follow, options);
    window.addEventListener('blur', release, { signal: listening.signal });
    return () => listening.abort();
  }, []);
  return isHeld;
}
