/*
 * Writes the clock's time straight into a span, once when the clock is set and then at every frame
 * it tells of, so that no React render is needed; without a clock it formats 0.
 */
import { useEffect, useEffectEvent, useRef } from 'react';
import type { FilmClock } from './filmClock';

interface ShownTimeProps {
  clock: FilmClock | undefined;
  format(time: number): string;
  className?: string;
}

/** A text that follows the player without drawing anything else anew. */
export function ShownTime({ clock, format, className }: ShownTimeProps) {
  const text = useRef<HTMLSpanElement>(null);
  const write = useEffectEvent((time: number) => {
    if (text.current) text.current.textContent = format(time);
  });
  useEffect(() => {
    write(clock?.time() ?? 0);
    return clock?.subscribe(time => write(time));
  }, [clock]);
  return <span ref={text} className={className} />;
}
