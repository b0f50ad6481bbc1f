import { useEffect, useRef, useState } from 'react';

/** On for `ms` after the last call of the second value. */
export function useFlash(ms: number): [isOn: boolean, flash: () => void] {
  const [isOn, setOn] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const flash = () => {
    clearTimeout(timer.current);
    setOn(true);
    timer.current = setTimeout(() => setOn(false), ms);
  };
  return [isOn, flash];
}
