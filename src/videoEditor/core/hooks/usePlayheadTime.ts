import { useSyncExternalStore } from 'react';
import { together } from '@/common/together';
import type { MediaTime } from '../../model/time';
import { EditorCore } from '../EditorCore';

function followPlayhead(listener: () => void): () => void {
  const { playback, timeline, scenes } = EditorCore.getInstance();
  const sources = [playback.onUpdate, playback.subscribe, timeline.subscribe, scenes.subscribe];
  return together(...sources.map(subscribe => subscribe(listener)));
}

/** A value that depends on the scene and the playhead, also while the cut plays: `useEditor` doesn't hear the clock. */
export function usePlayheadValue<Value extends boolean | number | string>(
  select: (editor: EditorCore) => Value,
): Value {
  return useSyncExternalStore(followPlayhead, () => select(EditorCore.getInstance()));
}

/** Renders the component for every frame that plays, so it belongs in small ones. */
export function usePlayheadTime(): MediaTime {
  return usePlayheadValue(({ playback }) => playback.getCurrentTime());
}
