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

  const press = (key: Key, act: () => void) => {
    const isSecond = armed === key;
    disarm();
    if (isSecond) return act();
    setArmed(key);
    timer.current = setTimeout(disarm, patienceMs);
  };
  return { armed, press, disarm };
}
