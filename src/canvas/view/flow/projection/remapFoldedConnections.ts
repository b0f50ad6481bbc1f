import { isFoldMember, standInFor } from '@/canvas/model/folds/foldLinks';
import { filterList } from '@/canvas/model/lists';
import { nodesById } from '@/canvas/model/nodeIndex';
import type { CanvasConnection, CanvasNode } from '@/canvas/model/records';

const pairKey = (a: string, b: string) => (a < b ? `${a}\n${b}` : `${b}\n${a}`);

/** The connections as they are drawn: what joins a folded card joins its deck, and what joins a hidden node isn't seen. */
export function remapFoldedConnections(
  nodes: CanvasNode[],
  connections: CanvasConnection[],
): CanvasConnection[] {
  const byId = nodesById(nodes);
  const isShown = (id: string) => byId.has(id) && !byId.get(id)?.hidden;
  const isDrawn = ({ source, target }: CanvasConnection) => isShown(source) && isShown(target);
  if (!nodes.some(isFoldMember)) return filterList(connections, isDrawn);

  const unmoved: CanvasConnection[] = [];
  const moved = new Map<string, CanvasConnection>();
  for (const connection of connections) {
    const [source, target] = [standInFor(connection.source, byId), standInFor(connection.target, byId)];
    if (source === connection.source && target === connection.target) unmoved.push(connection);
    else if (source !== target && !moved.has(pairKey(source, target))) {
      moved.set(pairKey(source, target), { ...connection, source, target });
    }
  }
  if (moved.size > 0) for (const { source, target } of unmoved) moved.delete(pairKey(source, target));
  return [...unmoved, ...moved.values()].filter(isDrawn);
}
