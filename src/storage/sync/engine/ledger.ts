import type { SyncDb } from '@/platform/cloudMedia/syncDb';
import { type SyncBody, type SyncOutboxRow, syncRowKey } from '@/platform/cloudMedia/syncRows';
import { digestOf } from '../digest';

export type RecordName = Pick<SyncOutboxRow, 'owner' | 'store' | 'id'>;

export const rowName = ({ owner, store, id }: RecordName) => ({
  key: syncRowKey(owner, store, id),
  owner,
  store,
  id,
});

export type Ledger = ReturnType<typeof createLedger>;

/** The engine's books: which changes wait, and what both sides last agreed on. */
export function createLedger(db: SyncDb) {
  /** Outlives a record's meta row, which goes with the record. */
  const lastStamps = new Map<string, number>();
  const failures = new Map<string, string>();
  let marks = 0;
  let writes = 0;
  let chain: Promise<unknown> = Promise.resolve();

  const failureKey = (store: string, id: string) => `${store}|${id}`;
  const metaOf = ({ owner, store, id }: RecordName) => db.getMeta(owner, store, id);

  function raiseStamp(key: string, stamp: number) {
    lastStamps.set(key, Math.max(stamp, lastStamps.get(key) ?? 0));
  }

  return {
    metaOf,

    /** Whatever queues a change runs here, one after the other. */
    write<Result>(work: () => Promise<Result>): Promise<Result> {
      writes += 1;
      const result = chain.then(work);
      chain = result.catch(() => {});
      return result;
    },
    whenWritten: () => chain,
    /** Answers a check of whether nothing has been queued since. */
    watchWrites() {
      const before = writes;
      return () => writes === before;
    },

    /**
     * Looks at a record while the user may be changing it: `look` runs again until no change came in between, so what
     * it saw still holds for whatever is begun straight after.
     */
    async steadily<Seen>(name: RecordName, look: (waiting: SyncOutboxRow | null) => Promise<Seen> | Seen) {
      for (;;) {
        const before = writes;
        await chain;
        const seen = await look(await db.getOutbox(name.owner, name.store, name.id));
        if (writes === before) return seen;
      }
    },

    /** Null queues a deletion. The stamps of a record rise strictly, even when the clock doesn't. */
    async queue(name: RecordName, body: SyncBody | null, proposedTime: number): Promise<void> {
      const row = rowName(name);
      const meta = await metaOf(name);
      const before = Math.max(meta?.localUpdatedAt ?? 0, lastStamps.get(row.key) ?? 0);
      const localUpdatedAt = Math.max(proposedTime, before + 1);
      raiseStamp(row.key, localUpdatedAt);
      const change = body ? { op: 'put' as const, body } : { op: 'delete' as const };
      await db.putOutbox({ ...row, ...change, localUpdatedAt, mark: ++marks });
      await db.putMeta({ ...row, localUpdatedAt, lastSyncedHash: meta?.lastSyncedHash });
      failures.delete(failureKey(name.store, name.id));
    },

    /** Both sides hold this body now; with null, neither has the record. */
    async agree(name: RecordName, body: SyncBody | null, stamp: number): Promise<void> {
      const row = rowName(name);
      raiseStamp(row.key, stamp);
      if (body) await db.putMeta({ ...row, localUpdatedAt: stamp, lastSyncedHash: await digestOf(body) });
      else await db.deleteMeta(name.owner, name.store, name.id);
      failures.delete(failureKey(name.store, name.id));
    },

    /** The cloud has refused a change for good. */
    async refuse(change: SyncOutboxRow, failed: string): Promise<void> {
      failures.set(failureKey(change.store, change.id), failed);
      const lastSyncedHash = (await metaOf(change))?.lastSyncedHash;
      await db.putMeta({ ...rowName(change), localUpdatedAt: change.localUpdatedAt, lastSyncedHash, failed });
    },

    async loadFailures(owner: string, stores: readonly string[]): Promise<void> {
      failures.clear();
      for (const store of stores) {
        for (const { id, failed } of await db.listMeta(owner, store)) {
          if (failed) failures.set(failureKey(store, id), failed);
        }
      }
    },
    failedReason: (store: string, id: string) => failures.get(failureKey(store, id)),
  };
}
