import { useSyncExternalStore } from 'react';
import { EditorCore } from '../../core/EditorCore';

function followPlayhead(listener: () => void): () => void {
  const { playback, timeline, scenes } = EditorCore.getInstance();
  const stops = [playback.onUpdate, playback.subscribe, timeline.subscribe, scenes.subscribe].map(add =>
    add(listener),
  );
  return () => {
    for (const stop of stops) stop();
  };
}

/** What depends on the scene and the playhead, also while the cut plays: `useEditor` doesn't hear the clock. */
export function usePlayheadValue<Value extends boolean | string>(
  select: (editor: EditorCore) => Value,
): Value {
  return useSyncExternalStore(followPlayhead, () => select(EditorCore.getInstance()));
}
