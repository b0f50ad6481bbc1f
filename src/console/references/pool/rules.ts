import { filterList } from '@/canvas/model/lists';
import type { ByKind, ConsoleReferenceItem } from '../records';
import { nodeIdsOf } from '../selection/kinds';
import type { SortedReferences } from '../selection/slots';

/** Media that the user has set aside as candidates without keeping them selected. */
export interface Pool {
  backupCandidateIds: string[];
  /** The members that stay in the pool even when a slot is free. */
  pinnedBackupIds: string[];
}

export const emptyPool: Pool = { backupCandidateIds: [], pinnedBackupIds: [] };

export const pinnedPool = (ids: string[]): Pool => ({ backupCandidateIds: ids, pinnedBackupIds: ids });

/** The list without some ids; the same object when it has none of them. */
export function without(ids: string[], gone: readonly string[]): string[] {
  const isGone = new Set(gone);
  return filterList(ids, id => !isGone.has(id));
}

export const poolWithout = (pool: Pool, gone: readonly string[]): Pool => ({
  backupCandidateIds: without(pool.backupCandidateIds, gone),
  pinnedBackupIds: without(pool.pinnedBackupIds, gone),
});

type Zones = Pick<SortedReferences, 'mediaItems' | 'backupItems'>;

const removableIds = (items: readonly ConsoleReferenceItem[]) =>
  nodeIdsOf(items.filter(item => item.removable));

/** The members that have taken a free slot: they leave the pool and join the selection. */
export const joiningMembers = (selectedIds: readonly string[], { mediaItems }: Zones): string[] =>
  without(removableIds(mediaItems), selectedIds);

/** Swaps the pool with the active references: its items become the selection, and those wait in the pool. */
export function swapWithSelection(pool: Pool, { mediaItems, backupItems }: Zones) {
  const selection = nodeIdsOf(backupItems);
  const demoted = without(removableIds(mediaItems), selection);
  const refilled = (ids: string[]) => [...without(ids, [...selection, ...demoted]), ...demoted];
  return {
    selection,
    pool: {
      backupCandidateIds: refilled(pool.backupCandidateIds),
      pinnedBackupIds: refilled(pool.pinnedBackupIds),
    },
  };
}

export interface BackupAddPlan {
  /** The pool's items first. */
  nextSelectionIds: string[];
  addedIds: string[];
}

/** As many of the pool's items as find a free slot. */
export function planBackupAdd(
  backupItems: readonly ConsoleReferenceItem[],
  selectedIds: readonly string[],
  freeSlots: ByKind<number>,
): BackupAddPlan {
  const free = { ...freeSlots };
  const selected = new Set(selectedIds);
  const planned = nodeIdsOf(backupItems.filter(item => selected.has(item.nodeId) || free[item.kind]-- > 0));
  return {
    nextSelectionIds: [...new Set([...planned, ...selectedIds])],
    addedIds: without(planned, selectedIds),
  };
}

const maxRecentClicks = 20;

export function withRecentClick(ids: string[], nodeId: string): string[] {
  return ids[0] === nodeId ? ids : [nodeId, ...without(ids, [nodeId])].slice(0, maxRecentClicks);
}
