import { createLog, type LogTag } from '@/common/log';
import type { Persistence } from './databases';

export interface CollectionItem {
  id: string;
  createdAt: number;
}

/** A few records that are read far more often than written: readers see a change at once, before it is stored. */
export interface PersistentCollection<Item extends CollectionItem> {
  /** The first load has ended, well or not. */
  readonly ready: boolean;
  readonly available: boolean;
  /** The newest first. The same list until something changes. */
  list(): readonly Item[];
  get(id: string): Item | undefined;
  /** Never fails; after a load that did, it tries again. */
  hydrate(): Promise<void>;
  subscribe(listener: (records: readonly Item[]) => void): () => void;
  put(record: Item): Promise<void>;
  /** Nothing for an unknown id. */
  patch(id: string, changes: Partial<Item>): Promise<Item | undefined>;
  remove(id: string): Promise<void>;
}

export interface CollectionOptions<Item> {
  tag: LogTag;
  persistence: Persistence<Item> | null;
  /** What a write that failed tells its caller. */
  failureMessage: string;
  /** Such a write is taken back. */
  rollsBack?: boolean;
}

export function createPersistentCollection<Item extends CollectionItem>({
  tag,
  persistence,
  failureMessage,
  rollsBack = false,
}: CollectionOptions<Item>): PersistentCollection<Item> {
  const log = createLog(tag);
  const cache = new Map<string, Item>();
  /** What the database holds, as far as this page has read or written it; nothing for a removed record. */
  const stored = new Map<string, Item | undefined>();
  /** A load that was under way must not bring these back. */
  const removedIds = new Set<string>();
  const listeners = new Set<(records: readonly Item[]) => void>();
  let records: readonly Item[] = [];
  let [ready, available] = [false, true];
  let loading: Promise<void> | undefined;
  let writeChain: Promise<unknown> = Promise.resolve();

  function notify() {
    records = [...cache.values()].sort((a, b) => b.createdAt - a.createdAt);
    for (const listener of [...listeners]) {
      try {
        listener(records);
      } catch (error) {
        log.error('订阅者回调抛异常，已隔离', error);
      }
    }
  }

  async function load() {
    const loaded = await persistence?.loadAll().catch(error => {
      log.warn('hydrate 失败，退化成空表', error);
      loading = undefined;
    });
    for (const record of loaded ?? []) {
      if (!stored.has(record.id)) stored.set(record.id, record);
      if (!cache.has(record.id) && !removedIds.has(record.id)) cache.set(record.id, record);
    }
    [ready, available] = [true, loaded !== undefined];
    notify();
  }

  function show(id: string, record: Item | undefined) {
    if (record) cache.set(id, record);
    else cache.delete(id);
    notify();
  }

  async function write(id: string, record: Item | undefined) {
    if (!record) removedIds.add(id);
    show(id, record);
    const written = writeChain.then(async () => {
      await (record ? persistence?.put(record) : persistence?.remove(id));
      stored.set(id, record);
    });
    writeChain = written.catch(() => {});
    try {
      await written;
    } catch (cause) {
      removedIds.delete(id);
      // Back to what is stored: the record before this one may have failed as well.
      if (rollsBack && cache.get(id) === record) show(id, stored.get(id));
      throw new Error(failureMessage, { cause });
    }
  }

  return {
    get ready() {
      return ready;
    },
    get available() {
      return available;
    },
    list: () => records,
    get: id => cache.get(id),
    hydrate() {
      loading ??= load();
      return loading;
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    put: record => write(record.id, record),
    async patch(id, changes) {
      const old = cache.get(id);
      const merged = old && { ...old, ...changes, id };
      if (merged) await write(id, merged);
      return merged;
    },
    remove: id => write(id, undefined),
  };
}
