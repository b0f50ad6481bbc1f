import { useState } from 'react';

export type ExpandedFolders = ReturnType<typeof useExpandedFolders>;

/** Which folders of a tree show their children. */
export function useExpandedFolders(initial: readonly string[] = []) {
  const [ids, setIds] = useState<ReadonlySet<string>>(new Set(initial));
  return {
    ids,
    toggle: (id: string) =>
      setIds(new Set(ids.has(id) ? [...ids].filter(other => other !== id) : [...ids, id])),
    expand: (more: readonly string[]) => setIds(new Set([...ids, ...more])),
  };
}
