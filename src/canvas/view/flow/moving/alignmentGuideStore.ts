import { isEqual } from '@/canvas/model/plainValues';
import { createListeners } from '@/common/listeners';
import type { AlignmentGuide } from './snapping';

/** The lines that a drag has snapped to. Frames that snap to the same ones wake nobody. */
function createAlignmentGuideStore() {
  const listeners = createListeners();
  let guides: readonly AlignmentGuide[] = [];
  return {
    subscribe: listeners.add,
    getSnapshot: () => guides,
    set(next: readonly AlignmentGuide[]) {
      if (isEqual(next, guides)) return;
      guides = next;
      listeners.call();
    },
  };
}

export const alignmentGuideStore = createAlignmentGuideStore();
