import { director, useDirectorStore } from '../../store/director';

/** Everything that a drag changes is one step of the history. */
export function startGesture() {
  director.beginUndoBatch();
  return {
    change(apply: () => void) {
      // Saving the scene, or undoing, ends whatever is under way. What follows is a step of its own.
      if (useDirectorStore.getState().undoBatchDepth === 0) director.beginUndoBatch();
      apply();
    },
    end: () => director.endUndoBatch(),
  };
}
