import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { settingsKeys } from '@/common/settings';
import type { Persistence } from '../collections/databases';
import { createSettingsList } from '../settingsList';

/** A finished result whose node could not be written when it came. */
export interface MissedWrite {
  nodeId: string;
  /** Copies of a project share their node ids. Without it, any project that has the node counts as its own. */
  projectId?: string;
  /** Node data to set. A key with dots sets a nested field. */
  patch: Record<string, unknown>;
  savedAt: number;
}

/** The browser writes its settings to the disk seconds late, and loses them when it is killed before that. */
export type MissedWriteCopy = MissedWrite & { id: string };

/** Whether a node still waits for the result that was recorded at `savedAt`. */
export type MissedWriteTest = (nodeData: unknown, savedAt: number) => boolean;

/** Keeps results until their project is opened for writing. Nothing here throws. */
export interface MissedWriteJournal {
  /** False when it could not be stored; this page then still knows it. */
  recordMissedWrite(nodeId: string, patch: Record<string, unknown>, projectId?: string): boolean;
  /**
   * What the nodes of this project still wait for. Everything that was recorded for one of them leaves the journal,
   * unless it belongs to another project, which still needs it.
   */
  takeMatching(nodes: readonly { id: string; data?: unknown }[], projectId?: string): MissedWrite[];
  hasTargetFor(nodeId: string, nodeData: unknown): boolean;
  readonly size: number;
  peekFreshCount(): number;
  clear(): void;
  /** Brings back what was recorded right before the browser was killed. To be awaited before a project is read. */
  restore(): Promise<void>;
}

/** The addresses in a result don't last for ever. */
const retention = 30 * 24 * 60 * 60 * 1000;

const isMissedWrite = (value: unknown): value is MissedWrite =>
  isRecord(value) &&
  typeof value.nodeId === 'string' &&
  isRecord(value.patch) &&
  typeof value.savedAt === 'number';

const belongsTo = (entry: MissedWrite, projectId?: string) =>
  !entry.projectId || !projectId || entry.projectId === projectId;

interface Options {
  isTarget: MissedWriteTest;
  maxEntries?: number;
  now?(): number;
  copies?: Persistence<MissedWriteCopy> | null;
}

const log = createLog('nodeWork');

const copyOf = (entry: MissedWrite): MissedWriteCopy => ({
  ...entry,
  id: `${entry.projectId ?? ''} ${entry.nodeId}`,
});

export function createMissedWriteJournal({
  isTarget,
  maxEntries = 50,
  now = Date.now,
  copies = null,
}: Options): MissedWriteJournal {
  const list = createSettingsList(settingsKeys.missedWrites, isMissedWrite);
  const isFresh = ({ savedAt }: MissedWrite) => savedAt > now() - retention;
  const readFresh = () => list.read().filter(isFresh);
  const noteFailure = (error: unknown) => log.warn('结果的副本没有写好', error);
  const dropCopies = (entries: readonly MissedWrite[]) => {
    for (const entry of entries) copies?.remove(copyOf(entry).id).catch(noteFailure);
  };
  let restoring: Promise<void> | undefined;

  async function restore() {
    const stored = (await copies?.loadAll()) ?? [];
    const entries = new Map(list.read().map(entry => [copyOf(entry).id, entry]));
    const lost = stored.filter(({ id, savedAt }) => savedAt > (entries.get(id)?.savedAt ?? 0));
    for (const { id, ...entry } of lost) entries.set(id, entry);
    const all = [...entries.values()].filter(isFresh).sort((one, other) => one.savedAt - other.savedAt);
    const kept = all.slice(-maxEntries);
    if (lost.length > 0) list.write(kept);
    const keptIds = new Set(kept.map(entry => copyOf(entry).id));
    dropCopies(stored.filter(({ id }) => !keptIds.has(id)));
  }

  return {
    recordMissedWrite(nodeId, patch, projectId) {
      if (!nodeId || !isRecord(patch)) return false;
      const entries = readFresh();
      const earlier = entries.find(entry => entry.nodeId === nodeId && belongsTo(entry, projectId));
      const merged = { ...earlier?.patch, ...patch, status: 'success', progress: 100 };
      const others = entries.filter(entry => entry !== earlier);
      const entry = { nodeId, projectId, patch: merged, savedAt: now() };
      if (earlier) dropCopies([earlier]);
      copies?.put(copyOf(entry)).catch(noteFailure);
      return list.write([...others, entry].slice(-maxEntries));
    },

    takeMatching(nodes, projectId) {
      const entries = readFresh();
      const data = new Map((nodes ?? []).map(node => [node.id, node.data]));
      const selected = entries.filter(({ nodeId }) => data.has(nodeId));
      const own = selected.filter(entry => belongsTo(entry, projectId));
      if (own.length > 0) list.write(entries.filter(entry => !own.includes(entry)));
      dropCopies(own);
      // A copy that was made during the run waits for the same result, and may be all that is left of the project.
      const borrowed = selected.filter(({ nodeId }) => !own.some(entry => entry.nodeId === nodeId));
      return [...own, ...borrowed].filter(({ nodeId, savedAt }) => isTarget(data.get(nodeId), savedAt));
    },

    hasTargetFor: (nodeId, nodeData) =>
      readFresh().some(entry => entry.nodeId === nodeId && isTarget(nodeData, entry.savedAt)),
    get size() {
      return readFresh().length;
    },
    peekFreshCount: () => readFresh().length,
    clear() {
      dropCopies(list.read());
      list.write([]);
    },
    restore() {
      restoring ??= restore().catch(noteFailure);
      return restoring;
    },
  };
}
