import type { CanvasConnection, CanvasNode } from '../records';
import { type HistoryEntry, nodesIn } from './entries';

/**
 * An entry as it would be had these nodes been there all the time, or never: what else it has made still goes with its
 * step. Nothing when only their neighbours are left, which have changed because of them.
 */
export function withoutNodes(entry: HistoryEntry, ids: ReadonlySet<string>): HistoryEntry | undefined {
  if (entry.kind !== 'node-mutation') return entry;
  const isOther = ({ id }: CanvasNode) => !ids.has(id);
  const isFree = ({ source, target }: CanvasConnection) => !ids.has(source) && !ids.has(target);
  if (nodesIn(entry).every(isOther) && [...entry.beforeConnections, ...entry.afterConnections].every(isFree))
    return entry;
  const [beforeNodes, afterNodes] = [entry.beforeNodes.filter(isOther), entry.afterNodes.filter(isOther)];
  const known = new Set(beforeNodes.map(({ id }) => id));
  const made = new Set(afterNodes.flatMap(({ id }) => (known.has(id) ? [] : id)));
  const beforeConnections = entry.beforeConnections.filter(isFree);
  const afterConnections = entry.afterConnections.filter(
    line => isFree(line) || made.has(line.source) || made.has(line.target),
  );
  const areNeighbours = made.size === 0 && beforeNodes.length === afterNodes.length;
  return areNeighbours && beforeConnections.length + afterConnections.length === 0
    ? undefined
    : { ...entry, beforeNodes, afterNodes, beforeConnections, afterConnections };
}
