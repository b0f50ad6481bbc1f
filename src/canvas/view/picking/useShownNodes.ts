import { useSyncExternalStore } from 'react';
import { useOpenDocument } from '@/canvas/model/hooks';
import { openDocument } from '@/canvas/model/openDocument';
import { isContent } from '@/canvas/model/records';
import { projection } from '../flow/projection/projection';
import { viewNeighbours } from '../neighbours';
import type { ShownNode } from './pickCandidates';

/** The content nodes that are drawn now, which are those near the view. */
export function useShownNodes(): ShownNode[] {
  const { nodes: drawn } = useSyncExternalStore(projection.subscribe, projection.getSnapshot);
  useOpenDocument('nodes');
  return drawn.flatMap(({ id }) => {
    const placed = projection.layout().byId.get(id);
    const face = openDocument.node(viewNeighbours.resolveDeckFaceNode(id));
    return placed && face && isContent(face)
      ? { id: face.id, data: face.data, box: projection.boxOf(placed) }
      : [];
  });
}
