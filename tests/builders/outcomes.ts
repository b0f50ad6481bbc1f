import { vi } from 'vitest';
import type { WaitingOutcome } from '@/projects/work/outcomeStore';

/** A database of waiting outcomes that outlives its page. */
export function memoryOutcomes() {
  const rows = new Map<string, WaitingOutcome>();
  const persistence = {
    loadAll: async () => [...rows.values()],
    put: vi.fn(async (row: WaitingOutcome) => void rows.set(row.id, structuredClone(row))),
    remove: async (id: string) => void rows.delete(id),
  };
  return { rows, persistence };
}
