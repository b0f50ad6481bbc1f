import type { ReactNode } from 'react';

/** The viewport, with the scene's tree and the inspector over its edges. */
export function DirectorShell({ children }: { children: ReactNode }) {
  return children;
}
