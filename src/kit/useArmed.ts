import { useCallback, useEffect, useRef, useState } from 'react';

const patienceMs = 2500;

/**
 * For deeds that can't be undone: the first press arms one, and only a second press within a moment does it. Arming
 * another disarms the first.
 */
export function useArmed<Key>() {
  const [armed, setArmed] = useState<Key>();
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const disarm = useCallback(() => {
    clearTimeout(timer.current);
    setArmed(undefined);
  }, []);
  useEffect(() => () => clearTimeout(timer.current), []);

  /** `clicks` is the `detail` of a click: a double click is one press. */
  const press = (key: Key, act: () => void, clicks = 1) => {
    const isSecond = armed === key;
    if (isSecond && clicks === 2) return;
    disarm();
    if (isSecond) return act();
    setArmed(key);
    timer.current = setTimeout(disarm, patienceMs);
  };
  return { armed, press, disarm };
}
