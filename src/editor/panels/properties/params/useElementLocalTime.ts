import { useCallback, useSyncExternalStore } from 'react';
import { useEditor } from '../../../core/hooks/useEditor';
import { elementLocalTime, type MediaTime } from '../../../model/time';

interface Span {
  startTime: MediaTime;
  duration: MediaTime;
}

export function localTimeAt(timelineTime: MediaTime, { startTime, duration }: Span): MediaTime {
  return elementLocalTime({ timelineTime, elementStartTime: startTime, elementDuration: duration });
}

/**
 * Where the playhead stands in an element, whose end counts as inside. Without `isAnimated` the time stays 0: a row
 * that shows the same value throughout isn't drawn anew for every frame played.
 */
export function useElementLocalTime({ isAnimated, ...span }: Span & { isAnimated: boolean }) {
  const { playback } = useEditor();
  const subscribe = useCallback(
    (listener: () => void) => {
      const stops = [playback.subscribe(listener), playback.onUpdate(listener)];
      return () => {
        for (const stop of stops) stop();
      };
    },
    [playback],
  );
  return {
    localTime: useSyncExternalStore(subscribe, () =>
      isAnimated ? localTimeAt(playback.getCurrentTime(), span) : 0,
    ),
    isPlayheadWithinElementRange: useSyncExternalStore(subscribe, () => {
      const offset = playback.getCurrentTime() - span.startTime;
      return offset >= 0 && offset <= span.duration;
    }),
  };
}
