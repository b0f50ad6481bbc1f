import { isRecord } from '@/common/isRecord';
import { settingsKeys } from '@/common/settings';
import { createSettingsList } from '../settingsList';

/** A finished result whose node could not be written when it came. */
export interface MissedWrite {
  nodeId: string;
  /** Node data to set. A key with dots sets a nested field. */
  patch: Record<string, unknown>;
  savedAt: number;
}

/** Whether a node still waits for the result that was recorded at `savedAt`. */
export type MissedWriteTest = (nodeData: unknown, savedAt: number) => boolean;

/** Keeps results until their project is opened for writing. Nothing here throws. */
export interface MissedWriteJournal {
  /** False when it could not be stored; this page then still knows it. */
  recordMissedWrite(nodeId: string, patch: Record<string, unknown>): boolean;
  /** What the nodes still wait for. Everything that was recorded for one of them leaves the journal. */
  takeMatching(nodes: readonly { id: string; data?: unknown }[]): MissedWrite[];
  hasTargetFor(nodeId: string, nodeData: unknown): boolean;
  readonly size: number;
  peekFreshCount(): number;
  clear(): void;
}

/** The addresses in a result don't last for ever. */
const retention = 30 * 24 * 60 * 60 * 1000;

const isMissedWrite = (value: unknown): value is MissedWrite =>
  isRecord(value) &&
  typeof value.nodeId === 'string' &&
  isRecord(value.patch) &&
  typeof value.savedAt === 'number';

interface Options {
  isTarget: MissedWriteTest;
  maxEntries?: number;
  now?(): number;
}

export function createMissedWriteJournal({
  isTarget,
  maxEntries = 50,
  now = Date.now,
}: Options): MissedWriteJournal {
  const list = createSettingsList(settingsKeys.missedWrites, isMissedWrite);
  const readFresh = () => list.read().filter(({ savedAt }) => savedAt > now() - retention);

  return {
    recordMissedWrite(nodeId, patch) {
      if (!nodeId || !isRecord(patch)) return false;
      const entries = readFresh();
      const earlier = entries.find(entry => entry.nodeId === nodeId);
      const merged = { ...earlier?.patch, ...patch, status: 'success', progress: 100 };
      const others = entries.filter(entry => entry !== earlier);
      return list.write([...others, { nodeId, patch: merged, savedAt: now() }].slice(-maxEntries));
    },

    takeMatching(nodes) {
      const entries = readFresh();
      const data = new Map((nodes ?? []).map(node => [node.id, node.data]));
      const selected = entries.filter(({ nodeId }) => data.has(nodeId));
      if (selected.length === 0) return [];
      list.write(entries.filter(({ nodeId }) => !data.has(nodeId)));
      return selected.filter(({ nodeId, savedAt }) => isTarget(data.get(nodeId), savedAt));
    },

    hasTargetFor: (nodeId, nodeData) =>
      readFresh().some(entry => entry.nodeId === nodeId && isTarget(nodeData, entry.savedAt)),
    get size() {
      return readFresh().length;
    },
    peekFreshCount: () => readFresh().length,
    clear: () => void list.write([]),
  };
}
