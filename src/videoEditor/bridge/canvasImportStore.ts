/*
 * Holds canvas nodes that were asked for until something takes them in. `readCanvasImportEntries`
 * turns an unchecked payload into entries, `request` queues them and `clear` empties the queue.
 */
import { create } from 'zustand';
import { isRecord } from '@/common/isRecord';

export interface CanvasImportEntry {
  nodeId: string;
  name?: string;
}

interface CanvasImportState {
  /** Nodes that wait until the media panel is there to fetch them. */
  pendingEntries: readonly CanvasImportEntry[];
  request(entries: readonly CanvasImportEntry[]): void;
  clear(): void;
}

export const useCanvasImportStore = create<CanvasImportState>(set => ({
  pendingEntries: [],
  // Appends, so an earlier request that still waits isn't lost. Repeated nodes are kept.
  request: entries => set(({ pendingEntries }) => ({ pendingEntries: [...pendingEntries, ...entries] })),
  clear: () => set({ pendingEntries: [] }),
}));

export function readCanvasImportEntries(payload: unknown): CanvasImportEntry[] {
  // A payload of the wrong shape gives no entries rather than an error. Items without a usable
  // `nodeId` are dropped one by one, while a bad `name` only loses the name.
  const items = isRecord(payload) && Array.isArray(payload.items) ? payload.items : [];
  return items
    .filter(isRecord)
    .flatMap(({ nodeId, name }) =>
      nodeId && typeof nodeId === 'string'
        ? { nodeId, name: typeof name === 'string' ? name : undefined }
        : [],
    );
}
