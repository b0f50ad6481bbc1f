import { useState } from 'react';
import { registerNodeCache } from '@/canvas/model/nodeCaches';

interface Chosen {
  /** The medium that the node showed then. */
  url: string | undefined;
  clips: readonly unknown[];
}

/** By their nodes: what is to be joined with them. No draft can hold a file. */
const chosen = new Map<string, Chosen>();

/** They were joined. */
export const forgetClips = (nodeId: string): void => void chosen.delete(nodeId);

registerNodeCache({
  mediaCache: true,
  clear: nodeIds => nodeIds.forEach(forgetClips),
  clearAll: () => chosen.clear(),
});

/** In place of `useState` for a list that is to be joined: it is still there when its window opens again. */
export function useChosenClips<Clip>(nodeId: string, url: string | undefined, first: readonly Clip[]) {
  const [clips, setClips] = useState(() => {
    const kept = chosen.get(nodeId);
    return kept?.clips.length && kept.url === url ? (kept.clips as readonly Clip[]) : first;
  });
  function choose(next: readonly Clip[]) {
    chosen.set(nodeId, { url, clips: next });
    setClips(next);
  }
  return [clips, choose] as const;
}
