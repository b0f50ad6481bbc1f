import { useSyncExternalStore } from 'react';
import { useShallow } from 'zustand/shallow';
import type { Box } from '@/canvas/model/geometry';
import { projection } from '@/canvas/view/flow/projection/projection';

function seenBox(nodeId: string): Box | undefined {
  const placed = projection.layout().byId.get(nodeId);
  return placed && projection.boxOf(placed);
}

/** Where a node is seen, also while it is dragged. Draws again only when that node moves or changes its size. */
export function useSeenBox(nodeId: string): Box | undefined {
  const read = useShallow(seenBox);
  return useSyncExternalStore(projection.subscribe, () => read(nodeId));
}
