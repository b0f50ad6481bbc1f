import { isEqual } from '../plainValues';
import type { CanvasNode } from '../records';
import type { HistoryEntry } from './entries';
import { restoreNode } from './storedNodes';

/** Fields that the node-graph kit writes on nodes while it shows them. */
const kitFields: ReadonlySet<string> = new Set(['dragging', 'measured', 'positionAbsolute']);

function fieldsOf(node: CanvasNode): [string, unknown][] {
  // Undo may write "in no group" and "not hidden" where a node said nothing of it.
  return Object.entries(node).filter(
    ([field, value]) => value != null && value !== false && !kitFields.has(field),
  );
}

/** Whether two versions of a node are the same to the user. */
export function isSameNode(a: CanvasNode, b: CanvasNode): boolean {
  if (a === b) return true;
  const fields = fieldsOf(a);
  return (
    fields.length === fieldsOf(b).length &&
    fields.every(([field, value]) => isEqual(value, b[field as keyof CanvasNode]))
  );
}

function isSameList<Item>(a: readonly Item[], b: readonly Item[], isSame: (a: Item, b: Item) => boolean) {
  return a.length === b.length && a.every((item, index) => isSame(item, b[index] as Item));
}

function areSameNodes(a: readonly CanvasNode[], b: readonly CanvasNode[]): boolean {
  return isSameList(a, b, (one, other) => one === other || isSameNode(restoreNode(one), restoreNode(other)));
}

/** Whether two entries would undo the same. Entries share what didn't change, so this looks at the changes only. */
export function isSameEntry(a: HistoryEntry, b: HistoryEntry | undefined): boolean {
  if (a.kind === 'full') {
    return b?.kind === 'full' && areSameNodes(a.nodes, b.nodes) && isEqual(a.connections, b.connections);
  }
  if (a.kind === 'node-mutation') {
    return (
      b?.kind === 'node-mutation' &&
      areSameNodes(a.beforeNodes, b.beforeNodes) &&
      areSameNodes(a.afterNodes, b.afterNodes) &&
      isEqual(a.beforeConnections, b.beforeConnections) &&
      isEqual(a.afterConnections, b.afterConnections)
    );
  }
  return isEqual(a.nodes, b?.kind === 'positions' && b.nodes);
}
