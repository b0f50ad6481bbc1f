import { useEffect, useState } from 'react';
import { claimActiveAudio, releaseActiveAudio } from '@/storage/media/playback/activeAudio';

const atRest = { isPlaying: false, isMuted: false, time: 0, duration: 0 };

const changes = ['play', 'pause', 'timeupdate', 'seeking', 'durationchange', 'volumechange', 'emptied'];

const readState = (element: HTMLMediaElement) => ({
  isPlaying: !element.paused,
  isMuted: element.muted,
  time: element.currentTime,
  duration: Number.isFinite(element.duration) ? element.duration : 0,
});

/**
 * Where a media element stands, and how to move it. `knownDuration` counts until the element knows its own. `decoded` is
 * the length of the sound itself, and counts first: elements only estimate an MP3 without an index.
 */
export function usePlayback(element: HTMLMediaElement | null, knownDuration = 0, decoded?: number) {
  const [state, setState] = useState(atRest);
  useEffect(() => {
    if (!element) return;
    const listening = new AbortController();
    const update = () => setState(readState(element));
    for (const type of changes) element.addEventListener(type, update, listening);
    update();
    return () => listening.abort();
  }, [element]);

  const duration = decoded || state.duration || knownDuration;
  return {
    ...state,
    duration,
    /** The played share, from 0 to 1. */
    played: duration ? Math.min(1, state.time / duration) : 0,
    toggle() {
      // A failure to play also reaches the element's error handler.
      if (element?.paused) element.play().catch(() => {});
      else element?.pause();
    },
    seek(time: number) {
      if (element) element.currentTime = Math.max(0, Math.min(time, duration || time));
    },
  };
}

export type Playback = ReturnType<typeof usePlayback>;

/** An element is the only one that sounds, and only while its player is on screen. */
export function useSoleSound(
  element: HTMLMediaElement | null,
  player: Element | null | undefined = element?.parentElement,
): void {
  useEffect(() => {
    if (!element || !player) return;
    const stop = () => element.pause();
    const claim = () => !element.paused && !element.muted && claimActiveAudio(stop);
    const listening = new AbortController();
    for (const type of ['play', 'volumechange']) element.addEventListener(type, claim, listening);
    const watcher = new IntersectionObserver(entries => entries.at(-1)?.isIntersecting || stop());
    watcher.observe(player);
    return () => {
      listening.abort();
      watcher.disconnect();
      releaseActiveAudio(stop);
      stop();
    };
  }, [element, player]);
}
