import type { Direction } from './steps';

/** Where a step lies: on the canvas, in the console, or in the layers of the node with this id. */
export type StepPlace = 'canvas' | 'console' | (string & {});

/** The order in which the user has made his steps, over all places that keep a history of their own. */
export function createStepOrder() {
  const order: Record<Direction, StepPlace[]> = { undo: [], redo: [] };

  return {
    /** A new step: what could be redone in its place is gone. */
    note(place: StepPlace): void {
      order.undo.push(place);
      order.redo = order.redo.filter(other => other !== place);
    },
    /** A new step that leaves what can be redone. */
    add(place: StepPlace): void {
      order.undo.push(place);
    },
    /** The place of the latest step that can be taken. */
    next: (direction: Direction, canStep: (place: StepPlace) => boolean): StepPlace | undefined =>
      order[direction].findLast(canStep),
    /** A step was taken back, or made again. */
    take(place: StepPlace, direction: Direction): void {
      const at = order[direction].lastIndexOf(place);
      if (at >= 0) order[direction].splice(at, 1);
      order[direction === 'undo' ? 'redo' : 'undo'].push(place);
    },
    /** Forgets steps of a place that were never made. `isForgotten` has an answer for each step, the latest last. */
    forget(place: StepPlace, direction: Direction, isForgotten: readonly boolean[]): void {
      const steps = [...isForgotten];
      order[direction] = order[direction]
        .toReversed()
        .filter(other => other !== place || !steps.pop())
        .toReversed();
    },
    clear(): void {
      order.undo = [];
      order.redo = [];
    },
  };
}
