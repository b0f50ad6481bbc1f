import type { Direction } from './steps';

/** Where a step lies: on the canvas, in the console, or in the layers of the node with this id. */
export type StepPlace = 'canvas' | 'console' | (string & {});

let taken = 0;

/** Counts the steps of all places as they are made, undone and redone. */
export const takenNow = () => ++taken;

/** The steps in the console and in layers, which keep histories of their own. */
export function createStepOrder() {
  const steps: Record<Direction, { place: StepPlace; at: number }[]> = { undo: [], redo: [] };

  return {
    /** A new step: what could be redone in its place is gone. */
    note(place: StepPlace): void {
      steps.undo.push({ place, at: takenNow() });
      steps.redo = steps.redo.filter(other => other.place !== place);
    },
    /** The latest step that can be taken. */
    next: (direction: Direction, canStep: (place: StepPlace) => boolean) =>
      steps[direction].findLast(({ place }) => canStep(place)),
    /** A step was taken back, or made again. */
    take(place: StepPlace, direction: Direction): void {
      const index = steps[direction].findLastIndex(other => other.place === place);
      if (index >= 0) steps[direction].splice(index, 1);
      steps[direction === 'undo' ? 'redo' : 'undo'].push({ place, at: takenNow() });
    },
    clear(): void {
      steps.undo = [];
      steps.redo = [];
    },
  };
}
