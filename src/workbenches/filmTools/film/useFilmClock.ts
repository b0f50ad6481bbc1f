/*
 * Makes one clock for each video element, stops it when the element changes or goes, and lets it
 * read the newest `fps` without being made anew; undefined until then.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { createFilmClock, type FilmClock } from './filmClock';

export function useFilmClock(video: HTMLVideoElement | null, fps: number): FilmClock | undefined {
  const [clock, setClock] = useState<FilmClock>();
  const readFps = useEffectEvent(() => fps);
  useEffect(() => {
    if (!video) return;
    const made = createFilmClock(video, () => readFps());
    setClock(made);
    return () => {
      made.stop();
      setClock(undefined);
    };
  }, [video]);
  return clock;
}
