import { useState } from 'react';

/** The part that the user has opened over a page. It closes when the user leaves the page. */
export function useOpenPart<Part>(active: boolean): [Part | undefined, (part: Part | undefined) => void] {
  const [part, setPart] = useState<Part>();
  if (!active && part !== undefined) setPart(undefined);
  return [active ? part : undefined, setPart];
}
