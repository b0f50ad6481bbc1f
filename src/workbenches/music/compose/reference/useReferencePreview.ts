import { useEffect, useMemo } from 'react';
import { useStore } from 'zustand';
import { createReferencePreview } from './referencePreview';

/** Lets the user hear a sound that isn't the player's. Another address starts anew, and silent. */
export function useReferencePreview(url: string | undefined) {
  const preview = useMemo(() => createReferencePreview(url), [url]);
  useEffect(() => preview.release, [preview]);
  const { seek, pause, start, toggle, playRange } = preview;
  return { ...useStore(preview.store), unavailable: !url, seek, pause, start, toggle, playRange };
}

export type ReferencePreview = ReturnType<typeof useReferencePreview>;
