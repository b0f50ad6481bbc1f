import { director, useDirectorStore } from '../../store/director';

/** Starts a drag, all of whose changes make one step of the history. */
export function startGesture() {
  director.beginUndoBatch();
  return {
    change(apply: () => void) {
      // Saving or undoing has ended the drag's batch. Later changes make another step.
      if (useDirectorStore.getState().undoBatchDepth === 0) director.beginUndoBatch();
      apply();
    },
    end: () => director.endUndoBatch(),
  };
}
