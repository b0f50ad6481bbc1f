import { create } from 'zustand';
import { isFoldable } from '@/canvas/model/folds/candidates';
import { filterList, mapList } from '@/canvas/model/lists';
import { openDocument } from '@/canvas/model/openDocument';
import { foldIntoDeck } from '../stacks/folding';

/** A deck that was unfolded, with its cards in their order. */
export interface RecollapseRecord {
  key: string;
  nodeIds: string[];
}

/** The latest last. They last as long as the canvas is on screen. */
export const recollapseStore = create<{ records: RecollapseRecord[] }>(() => ({ records: [] }));

function change(next: (records: RecollapseRecord[]) => RecollapseRecord[]) {
  const { records } = recollapseStore.getState();
  const changed = next(records);
  if (changed !== records) recollapseStore.setState({ records: changed });
}

export const dismissRecollapse = (key: string) =>
  change(records => filterList(records, record => record.key !== key));

export function rememberUnfolded(record: RecollapseRecord): void {
  change(records => [...records.filter(({ key }) => key !== record.key), record]);
  pruneRecollapse();
}

/** Forgets the nodes that can't be folded any more, and the records that have too few left for a deck. */
export function pruneRecollapse(): void {
  function narrow(record: RecollapseRecord): RecollapseRecord {
    const nodeIds = filterList(record.nodeIds, id => isFoldable(openDocument.node(id)));
    return nodeIds === record.nodeIds ? record : { ...record, nodeIds };
  }
  change(records => filterList(mapList(records, narrow), ({ nodeIds }) => nodeIds.length > 1));
}

/** Folds the nodes again as they were grouped, wherever they stand now. */
export function recollapse(key: string): void {
  const record = recollapseStore.getState().records.find(other => other.key === key);
  if (record && foldIntoDeck(record.nodeIds)) dismissRecollapse(key);
}
