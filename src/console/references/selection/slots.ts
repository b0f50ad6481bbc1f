import type { ByKind, ConsoleReferenceItem } from '../records';
import { byKind, nodeIdsOf } from './kinds';

/** An order that the user made by dragging. It holds as long as the same media are selected. */
export interface ManualOrder {
  key: string;
  nodeIds: string[];
}

export const orderKeyOf = (items: readonly ConsoleReferenceItem[]): string => nodeIdsOf(items).join('|');

export function inManualOrder(
  items: ConsoleReferenceItem[],
  order: ManualOrder | null,
): ConsoleReferenceItem[] {
  if (order?.key !== orderKeyOf(items)) return items;
  const byNodeId = new Map(items.map(item => [item.nodeId, item]));
  return order.nodeIds.flatMap(id => byNodeId.get(id) ?? []);
}

/** The order after one item has taken the place of another. Items of different kinds don't trade places. */
export function reordered(
  items: ConsoleReferenceItem[],
  order: ManualOrder | null,
  fromNodeId: string,
  toNodeId: string,
): ManualOrder | null {
  const current = inManualOrder(items, order);
  const from = current.findIndex(item => item.nodeId === fromNodeId);
  const to = current.findIndex(item => item.nodeId === toNodeId);
  if (from < 0 || from === to || current[from]?.kind !== current[to]?.kind) return order;
  return {
    key: orderKeyOf(items),
    nodeIds: nodeIdsOf(current).toSpliced(from, 1).toSpliced(to, 0, fromNodeId),
  };
}

export interface SortedReferences {
  /** The references that the run sends. */
  mediaItems: ConsoleReferenceItem[];
  /** References that the user has set aside, or that found no free slot. */
  backupItems: ConsoleReferenceItem[];
  /** References of a kind that the model doesn't take. */
  rejectedItems: ConsoleReferenceItem[];
  /** Cards of fold stacks without a free slot. */
  droppedItems: ConsoleReferenceItem[];
}

export function sortIntoSlots(
  items: readonly ConsoleReferenceItem[],
  slots: ByKind<number>,
  accepted: ByKind<boolean>,
  pinnedBackupIds: readonly string[],
): SortedReferences {
  const sorted: SortedReferences = { mediaItems: [], backupItems: [], rejectedItems: [], droppedItems: [] };
  const pinned = new Set(pinnedBackupIds);
  const taken = byKind(() => 0);
  for (const item of items) {
    if (!accepted[item.kind]) sorted.rejectedItems.push(item);
    else if (pinned.has(item.nodeId)) sorted.backupItems.push(item);
    else if (taken[item.kind]++ < slots[item.kind]) sorted.mediaItems.push(item);
    else (item.dropOnOverflow ? sorted.droppedItems : sorted.backupItems).push(item);
  }
  return sorted;
}
