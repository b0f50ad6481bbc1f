import { useEffect, useRef } from 'react';
import { useFlash } from '@/kit/useFlash';

const popMs = 260;

/** True for a moment after each change of the value. */
export function useValuePop(value: unknown): boolean {
  const [pops, pop] = useFlash(popMs);
  const last = useRef(value);
  useEffect(() => {
    if (last.current !== value) pop();
    last.current = value;
  });
  return pops;
}
