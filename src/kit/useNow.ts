import { useEffect, useState } from 'react';
import { every } from '@/common/every';

/** The current time, renewed after so many ms. */
export function useNow(everyMs: number): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => every(everyMs, () => setNow(Date.now())), [everyMs]);
  return now;
}
