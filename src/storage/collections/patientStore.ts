import { wait } from '@/common/async';
import { createLog } from '@/common/log';
import type { Persistence } from './databases';
import { joinHeldRecords } from './heldRecords';

/** Records that must not be lost to a disk that is full for a while. */
export interface PatientStore<Item> {
  /** Answers after the first try. What can't be written is kept in this page and tried again until it can. */
  put(record: Item): Promise<void>;
  remove(ids: readonly string[]): Promise<void>;
  /** With a stem only those whose ids begin with it. */
  all(stem?: string): Promise<Item[]>;
}

interface Options<Item> {
  persistence: Persistence<Item> | null;
  /** Whether another window has stored something since that a late write must not replace. */
  isOutdated?(record: Item, stored: Item): boolean;
  onWritten?(record: Item): void;
  /** Hears of the first write that fails, and not again until one has succeeded. */
  onFailure(error: unknown): void;
  retryMs?: number;
}

const log = createLog('nodeWork');

export function createPatientStore<Item extends { id: string }>({
  persistence,
  isOutdated = () => false,
  onWritten,
  onFailure,
  retryMs = 1000,
}: Options<Item>): PatientStore<Item> {
  /** Records that aren't in the database yet. */
  const unwritten = new Map<string, Item>();
  joinHeldRecords(() => [...unwritten.values()]);
  let isFailing = false;
  let retrying: Promise<void> | undefined;

  async function write(record: Item, outlasts?: (stored: Item) => boolean) {
    try {
      await persistence?.put(record, outlasts);
      isFailing = false;
    } catch (error) {
      if (!isFailing) {
        log.error('结果暂时存不下，稍后重试', error);
        onFailure(error);
      }
      isFailing = true;
      retrying ??= retry();
      return;
    }
    // The record may have been changed once more meanwhile.
    if (unwritten.get(record.id) === record) unwritten.delete(record.id);
    onWritten?.(record);
  }

  async function retry() {
    await wait(retryMs);
    retrying = undefined;
    for (const id of [...unwritten.keys()]) {
      // While another was written, this one may have been written too, or changed.
      const record = unwritten.get(id);
      if (record) await write(record, stored => isOutdated(record, stored));
    }
  }

  return {
    async put(record) {
      unwritten.set(record.id, record);
      await write(record);
    },
    async remove(ids) {
      for (const id of ids) {
        unwritten.delete(id);
        await persistence?.remove(id);
      }
    },
    async all(stem = '') {
      // Taken first: what is written during the read may be in neither place after it.
      const own = [...unwritten.values()];
      const stored = (await persistence?.loadAll(stem)) ?? [];
      const records = new Map(stored.map(entry => [entry.id, entry]));
      for (const entry of own) {
        const there = records.get(entry.id);
        if (!there || !isOutdated(entry, there)) records.set(entry.id, entry);
      }
      return [...records.values()].filter(({ id }) => id.startsWith(stem));
    },
  };
}
