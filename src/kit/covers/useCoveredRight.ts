import { useSyncExternalStore } from 'react';
import { coverPlaces, onCoversMoved } from './covers';

const readCoveredRight = () =>
  Math.round(Math.max(0, ...coverPlaces('drawer').map(({ left }) => window.innerWidth - left)));

/** How much of the window's right side a drawer takes. What stands at that side or in the middle moves over. */
export const useCoveredRight = (): number => useSyncExternalStore(onCoversMoved, readCoveredRight);
