import { vi } from 'vitest';
import { untilAborted } from '@/common/async';
import { type BookCollaborators, createBook } from '@/orders/createBook';
import { isOutdated } from '@/orders/ledger';
import type { OrderPlace, OrderRecord, RunRecord } from '@/orders/records';
import { createPatientStore } from '@/storage/collections/patientStore';

/** A device whose book outlives its pages. Time passes only in waits, and takes none. */
export function orderDevice() {
  const orders = new Map<string, OrderRecord>();
  const runs = new Map<string, RunRecord>();
  const tails = new Map<string, Promise<unknown>>();
  const locks = new Set<{ name: string; end: AbortSignal }>();
  const device = {
    account: 'a' as string | undefined,
    isFull: false,
    time: Date.now(),
    orders,
    readRecords: 0,
  };

  /** One window. A page that was killed writes nothing any more, and nobody hears of it. */
  function openPage(given: Partial<BookCollaborators> = {}) {
    const life = new AbortController();
    const { signal: end } = life;
    const never = new Promise<never>(() => {});
    const persistence = <Item extends { id: string }>(rows: Map<string, Item>) => ({
      async loadAll(stem = '') {
        if (end.aborted) return never;
        const found = [...rows.values()].filter(({ id }) => id.startsWith(stem));
        device.readRecords += found.length;
        return structuredClone(found);
      },
      async put(row: Item, outlasts?: (stored: Item) => boolean) {
        if (end.aborted) return never;
        if (device.isFull) throw new Error('QuotaExceededError');
        const stored = rows.get(row.id);
        if (!stored || !outlasts?.(stored)) rows.set(row.id, structuredClone(row));
      },
      remove: async (id: string) => (end.aborted ? never : void rows.delete(id)),
    });
    const hold = <Result>(name: string, job: () => Promise<Result>): Promise<Result> => {
      const before = tails.get(name) ?? Promise.resolve();
      const work = before.then(job);
      // A lock ends with its window, and one that only waits for it frees nothing by its end.
      tails.set(name, Promise.all([before, untilAborted(end, work).catch(() => {})]));
      const lock = { name, end };
      locks.add(lock);
      return work.finally(() => locks.delete(lock));
    };
    const isHeld = (name: string) => [...locks].some(lock => lock.name === name && !lock.end.aborted);
    const rows = persistence(orders);
    const inTheAir = new Set<string>();
    const changes = new Set<() => void>();
    const book = createBook({
      orders: rows,
      progress: createPatientStore({
        persistence: rows,
        isOutdated,
        onWritten: ({ id }) => inTheAir.delete(id),
        onFailure: () => {},
        retryMs: 1,
      }),
      runs: persistence(runs),
      hold,
      async unlessHeld(name, job) {
        if (!isHeld(name)) await hold(name, job);
      },
      holdRun(name) {
        const lock = { name, end };
        locks.add(lock);
        return () => locks.delete(lock);
      },
      isAtWork: async name => isHeld(name),
      accountId: () => device.account,
      requireAccess: () => {},
      hasAccess: accountId => accountId === undefined || accountId === device.account,
      async accessOf(accountId, signal) {
        while (accountId !== undefined && accountId !== device.account) {
          await untilAborted(signal, new Promise<void>(resolve => changes.add(resolve)));
        }
        return { apiKey: `key-${device.account}`, apiEndpoint: '', baseUrl: '' };
      },
      follow: () => ({ whenPresent: async () => {}, whenSaved: async () => {}, stop() {} }),
      placeNow: place => place,
      mayOrderAgain: vi.fn(async () => false),
      inTheAir,
      onNote: () => {},
      async wait(ms, signal) {
        device.time += ms;
        await new Promise(resolve => setTimeout(resolve));
        signal.throwIfAborted();
      },
      now: () => device.time++,
      ...given,
    });
    return {
      book,
      hold,
      inTheAir,
      kill: () => life.abort(),
      logIn(account: string) {
        device.account = account;
        for (const wake of changes) wake();
      },
    };
  }

  return Object.assign(device, { openPage });
}

export const somePlace: OrderPlace = { projectId: 'p', id: 'n', part: 'film' };
