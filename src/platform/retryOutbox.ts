import { readJsonSetting, type SettingsKey, writeJsonSetting } from '@/common/settings';

/** "fatal": sending it again is useless. "deferred": the back end isn't ready for it yet. */
export type DeliveryFailure = 'fatal' | 'transient' | 'deferred';

type Stored<Item> = Item & { _deferred?: number; _nextAt?: number };

export interface OutboxStore<Item> {
  read(): Stored<Item>[];
  /** False when it wasn't stored. */
  write(records: Stored<Item>[]): boolean;
}

export function createSettingsArrayStore<Item>(key: SettingsKey): OutboxStore<Item> {
  return {
    read: () => readJsonSetting<Stored<Item>[]>(key, Array.isArray, []).filter(Boolean),
    write: records => writeJsonSetting(key, records),
  };
}

/** The wait after each deferral; a record that has used them all is given up. */
const longestDeferralMs = 7_200_000;
const deferralsMs = [60_000, 300_000, 1_800_000, longestDeferralMs];

interface OutboxOptions<Item> {
  store: OutboxStore<Item>;
  send(record: Item): Promise<unknown>;
  keyOf(record: Item): string;
  max: number;
  classify?(error: unknown): DeliveryFailure;
  now?(): number;
  onDropOldest?(count: number): void;
}

/** Keeps reports that weren't delivered, one for each key, from one start to the next. */
export function createRetryOutbox<Item extends object>(options: OutboxOptions<Item>) {
  const { store, send, keyOf, max, classify = () => 'transient', now = Date.now, onDropOldest } = options;
  let flushing: Promise<Record<'sent' | 'kept' | 'dropped', number>> | undefined;

  function deferred(record: Stored<Item>): Stored<Item> | undefined {
    const count = record._deferred ?? 0;
    const wait = deferralsMs[count];
    return wait === undefined ? undefined : { ...record, _deferred: count + 1, _nextAt: now() + wait };
  }

  /** Done when it returns, so also good for a page that is going. Answers how many of the records are stored. */
  function enqueueSync(records: readonly Item[]): number {
    const added = new Map(records.map(record => [keyOf(record), record]));
    if (added.size === 0) return 0;
    const all = [...store.read().filter(record => !added.has(keyOf(record))), ...added.values()];
    if (!store.write(all.slice(-max))) return 0;
    if (all.length > max) onDropOldest?.(all.length - max);
    return Math.min(added.size, max);
  }

  /** Touches only the very record that was sent: another may have come under its key meanwhile. */
  function replace(sent: Stored<Item>, next?: Stored<Item>): void {
    const text = JSON.stringify(sent);
    store.write(
      store.read().flatMap(record => (JSON.stringify(record) !== text ? [record] : next ? [next] : [])),
    );
  }

  async function sendDue() {
    const counts = { sent: 0, kept: 0, dropped: 0 };
    for (const record of store.read()) {
      const { _deferred, _nextAt = 0, ...plain } = record;
      const waitMs = _nextAt - now();
      // A time that lies further away was stored while the clock was ahead.
      const failure =
        waitMs > 0 && waitMs <= longestDeferralMs
          ? 'transient'
          : await send(plain as Item).then(() => undefined, classify);
      const next = failure === 'deferred' ? deferred(record) : failure === 'transient' ? record : undefined;
      if (next !== record) replace(record, next);
      counts[next ? 'kept' : failure ? 'dropped' : 'sent']++;
    }
    return counts;
  }

  return {
    enqueueSync,
    enqueue(record: Item, failure: DeliveryFailure = 'transient'): void {
      if (failure !== 'fatal') enqueueSync([(failure === 'deferred' && deferred(record)) || record]);
    },
    /** Sends what is due. One flush runs at a time, or a record would be sent twice. */
    flush() {
      flushing ??= sendDue().finally(() => {
        flushing = undefined;
      });
      return flushing;
    },
  };
}
