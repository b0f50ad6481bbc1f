import { createListeners } from '@/common/listeners';
import { createLog } from '@/common/log';
import type { Persistence, SharedPersistence } from './databases';
import { joinHeldRecords } from './heldRecords';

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
  /** Loads the records. Never fails; the next call tries again what this one couldn't load. */
  hydrate(): Promise<void>;
  subscribe(listener: (records: readonly Item[]) => void): () => void;
  put(record: Item): Promise<void>;
  /** Answers nothing for an unknown id. */
  patch(id: string, changes: Partial<Item>): Promise<Item | undefined>;
  remove(id: string): Promise<void>;
  /** Reads what other windows have made of the record. Only shared collections have such. */
  refresh(id: string): Promise<void>;
  /** All that was written until now is stored, or was refused. */
  settled(): Promise<void>;
}

/** Windows tell each other on `channel` which record they have written. */
export interface SharedRecords<Item> {
  channel: string;
  persistence: SharedPersistence<Item> | null;
}

export interface CollectionOptions<Item> {
  tag: string;
  persistence: Persistence<Item> | null;
  /** For records that several windows change at the same time: each then writes only the fields that it changes. */
  shared?: SharedRecords<Item>;
  /** The message of a write that failed. */
  failureMessage: string;
  /** Takes a record back that couldn't be stored. One that couldn't be removed comes back in any case: it is still there. */
  rollsBack?: boolean;
}

export function createPersistentCollection<Item extends CollectionItem>({
  tag,
  persistence,
  failureMessage,
  shared,
  rollsBack = false,
}: CollectionOptions<Item>): PersistentCollection<Item> {
  const log = createLog(tag);
  const cache = new Map<string, Item>();
  /** What the database holds, as far as this page has read or written it; nothing for a removed record. */
  const stored = new Map<string, Item | undefined>();
  /** Removed records, which a load that was under way must not bring back. */
  const removedIds = new Set<string>();
  const listeners = createListeners<[readonly Item[]]>();
  /** Fields that the database doesn't hold yet. */
  const unsaved = new Map<string, Partial<Item>>();
  /** Whole records, and nothing for removed ones, on their way to the database: what is read meanwhile is older. */
  const replacing = new Map<string, Item | undefined>();
  const channel =
    shared?.persistence && globalThis.BroadcastChannel ? new BroadcastChannel(shared.channel) : undefined;
  let records: readonly Item[] = [];
  let [ready, available] = [false, true];
  let loading: Promise<void> | undefined;
  let writeChain: Promise<unknown> = Promise.resolve();
  joinHeldRecords(() => records);

  function notify() {
    records = [...cache.values()].sort((a, b) => b.createdAt - a.createdAt);
    listeners.call(records);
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

  /** Follows another window, without losing what this one has yet to write. */
  async function reload(id: string) {
    const found = await shared?.persistence?.load(id).catch(() => cache.get(id));
    // What the database has refused is in this page alone, and stays.
    const isRefused = !found && !stored.get(id) && cache.has(id);
    stored.set(id, found);
    if (isRefused || replacing.has(id)) return;
    if (!found) removedIds.add(id);
    show(id, found && { ...found, ...unsaved.get(id) });
  }

  function refresh(id: string): Promise<void> {
    if (!shared?.persistence) return Promise.resolve();
    const read = writeChain.then(() => reload(id));
    writeChain = read.catch(() => {});
    return read;
  }
  channel?.addEventListener('message', ({ data }) => void refresh(String(data)));

  async function mergeIntoStored(id: string, record: Item) {
    const changes = unsaved.get(id) ?? {};
    const isThere = await shared?.persistence?.merge(id, changes);
    if (!isThere) return reload(id);
    if (unsaved.get(id) === changes) unsaved.delete(id);
    stored.set(id, record);
  }

  async function write(id: string, record: Item | undefined, changes?: Partial<Item>) {
    if (!record) removedIds.add(id);
    if (!changes) replacing.set(id, record);
    if (shared && record) unsaved.set(id, changes ? { ...unsaved.get(id), ...changes } : record);
    show(id, record);
    const written = writeChain
      .then(async () => {
        if (shared?.persistence && record && changes && stored.get(id)) await mergeIntoStored(id, record);
        else {
          await (record ? persistence?.put(record) : persistence?.remove(id));
          stored.set(id, record);
          if (cache.get(id) === record) unsaved.delete(id);
        }
        channel?.postMessage(id);
      })
      .finally(() => {
        if (!changes && replacing.get(id) === record) replacing.delete(id);
      });
    writeChain = written.catch(() => {});
    try {
      await written;
    } catch (cause) {
      removedIds.delete(id);
      // Back to what is stored: the record before this one may have failed as well.
      if ((rollsBack || !record) && cache.get(id) === record) {
        // The user has read that this state was refused: his next change must not write it.
        if (record) unsaved.delete(id);
        show(id, stored.get(id));
      }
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
    subscribe: listeners.add,
    put: record => write(record.id, record),
    async patch(id, changes) {
      const old = cache.get(id);
      const merged = old && { ...old, ...changes, id };
      if (merged) await write(id, merged, changes);
      return merged;
    },
    remove: id => write(id, undefined),
    refresh,
    settled: async () => void (await writeChain),
  };
}
