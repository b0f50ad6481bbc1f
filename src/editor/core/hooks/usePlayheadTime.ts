import { useCallback, useSyncExternalStore } from 'react';
import type { MediaTime } from '../../model/time';
import { useEditor } from './useEditor';

/** Renders the component for every frame that plays, so it belongs in small ones. */
export function usePlayheadTime(): MediaTime {
  const { playback } = useEditor();
  const subscribe = useCallback(
    (listener: () => void) => {
      const stops = [playback.onUpdate(listener), playback.onSeek(listener)];
      return () => {
        for (const stop of stops) stop();
      };
    },
    [playback],
  );
  return useSyncExternalStore(subscribe, () => playback.getCurrentTime());
}
