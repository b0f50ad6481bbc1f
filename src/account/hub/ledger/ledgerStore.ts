import { createStore } from 'zustand';
import { type LedgerBatch, type LedgerSourceSpec, mergePagedSources } from './mergePagedSources';

export interface LedgerState extends LedgerBatch {
  loading: boolean;
  /** Reads from the top again, as far down as is shown; what is shown stays until then. */
  reload(): Promise<void>;
  loadMore(): Promise<void>;
}

/** The lines of one view of the ledger, `batchSize` more at a time. */
export function createLedgerStore(buildSources: () => LedgerSourceSpec[], batchSize: number) {
  let current: ReturnType<typeof mergePagedSources> | undefined;
  return createStore<LedgerState>()((set, get) => {
    async function read(count: number, above: Pick<LedgerBatch, 'entries' | 'errors'>) {
      const merger = current;
      set({ loading: true });
      const batch = await merger?.next(count);
      if (!batch || merger !== current) return;
      set({
        entries: [...above.entries, ...batch.entries],
        errors: [...above.errors, ...batch.errors],
        done: batch.done,
        loading: false,
      });
    }
    return {
      entries: [],
      errors: [],
      done: false,
      loading: true,
      reload() {
        current = mergePagedSources(buildSources());
        return read(Math.max(batchSize, get().entries.length), { entries: [], errors: [] });
      },
      async loadMore() {
        if (!get().loading && !get().done) await read(batchSize, get());
      },
    };
  });
}
