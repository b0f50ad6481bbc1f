import { useEffect, useEffectEvent } from 'react';

/** Hears every key that is pressed on the page; with `capture`, before the field or button that has the focus. */
export function useKeyPress(onPress: (event: KeyboardEvent) => void, capture = false): void {
  const press = useEffectEvent(onPress);
  useEffect(() => {
    const listener = (event: KeyboardEvent) => press(event);
    window.addEventListener('keydown', listener, capture);
    return () => window.removeEventListener('keydown', listener, capture);
  }, [capture]);
}
