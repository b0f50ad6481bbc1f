import { useState } from 'react';

/** What the user has opened over a page. It is gone once he has left the page. */
export function useOpenPart<Part>(active: boolean): [Part | undefined, (part: Part | undefined) => void] {
  const [part, setPart] = useState<Part>();
  if (!active && part !== undefined) setPart(undefined);
  return [active ? part : undefined, setPart];
}
