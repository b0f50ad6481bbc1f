import { useEffect } from 'react';
import type { CanvasUndoRouter, UndoNeighbours } from './history/undoRouter';
import { type CanvasEventHubOptions, startCanvasEventHub } from './hub/canvasEventHub';
import { type ReferenceWiringOptions, startReferenceWiring } from './hub/referenceWiring';
import { undoRouter } from './openHistory';

/** Listens while the component is mounted, and anew when one of the inputs is another. */
function useListener<Inputs extends object>(start: (inputs: Inputs) => () => void, inputs: Inputs): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the inputs count, not the object around them
  useEffect(() => start(inputs), Object.values(inputs));
}

export function useCanvasEventHub(options: CanvasEventHubOptions): void {
  useListener(startCanvasEventHub, options);
}

export function useReferenceWiring(options: ReferenceWiringOptions): void {
  useListener(startReferenceWiring, options);
}

export function useCanvasUndoRouter(neighbours: UndoNeighbours): CanvasUndoRouter {
  useListener(undoRouter.connect, neighbours);
  return undoRouter;
}
