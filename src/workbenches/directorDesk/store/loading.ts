import { useLayoutEffect } from 'react';
import { create } from 'zustand';

/** How many parts of the scene are still loading. A picture that is taken meanwhile would lack them. */
const loadingParts = create(() => 0);

/** Answers how to say that the part has arrived, or never will. */
export function startLoading(): () => void {
  loadingParts.setState(count => count + 1);
  return () => loadingParts.setState(count => count - 1);
}

export const useIsLoading = () => loadingParts(count => count > 0);

/** Stands in the scene for a part that is still loading. */
export function LoadingPart() {
  useLayoutEffect(startLoading, []);
  return null;
}
