/*
 * Kills an account switch at one write after another and checks that each account still ends up
 * with exactly its own records, on the device and in its cloud. Every round builds the same
 * history for two owners, breaks the switch from ann to bob, signs somebody in to finish it, and
 * then visits both accounts. The clouds are kept in memory, while the collections, settings and
 * sync database are the browser's.
 */
import { newRecordStore, pullRecords, type RecordStore, writeRecord } from '@sandbox/cloud/records';
import { expect, test, vi } from 'vitest';
import { settingsKeys } from '@/common/settings';
import { openSyncDb, type SyncDb } from '@/platform/cloudMedia/syncDb';
import { promptLibraryManager } from '../../library/promptLibrary';
import { libraryManager } from '../../services';
import { createAdapters } from '../adapters/createAdapters';
import { createCloudSync } from '../engine/engine';
import type { StoreTransport } from '../records';
import { adoptLocalOnly } from './localOnly';
import { migrateAccountSwitch } from './migration';
import { replaceCollections } from './snapshot';

// One that is given up on a busy machine would go on in the databases of the next.
vi.setConfig({ testTimeout: 180_000 });

const adapters = createAdapters();

/** An item lies in the database and a prompt in the settings. */
async function make(id: string) {
  const text = { url: '', category: '其他', name: id, pinyinPrefix: '', prompt: id, timestamp: 1 };
  await libraryManager.writeRaw({ id, type: 'text', ...text });
  promptLibraryManager.putFromCloud([{ id, title: id, body: id, createdAt: 1, updatedAt: 1 }]);
}

const idsOf = (records: readonly { id: string }[]) => records.map(({ id }) => id).sort();

function newCloud() {
  const stores: Record<string, RecordStore> = {};
  const of = (store: string) => (stores[store] ??= newRecordStore());
  const answer = async (data: unknown) => ({ ok: true, status: 200, data: data as never });
  const transport: StoreTransport = {
    putItem: (store, id, body, clientUpdatedAt) =>
      answer(writeRecord(of(store), { id, body, clientUpdatedAt })),
    deleteItem: (store, id, clientUpdatedAt) =>
      answer(writeRecord(of(store), { id, delete: true, clientUpdatedAt })),
    batch: (store, items) => answer({ results: items.map(item => writeRecord(of(store), item)) }),
    pull: (store, since, limit) => answer(pullRecords(of(store), since, limit)),
  };
  return { transport, ids: (store: string) => idsOf(Object.values(of(store).records)) };
}

/** Lets so many writes through and refuses all others. Answers whether it came to that. */
async function killedSwitch(db: SyncDb, to: string, writes: number): Promise<boolean> {
  // With `writes` at 2, two calls pass and the third throws, leaving `left` at -1. Every later
  // write is refused as well, as after a real kill. A switch that needs exactly `writes` writes
  // ends at 0 and counts as not killed.
  let left = writes;
  function spend() {
    if (left-- <= 0) throw new Error('killed');
  }
  // The original is taken before the spy replaces it; calling `localStorage.setItem` from inside
  // the mock would call the mock again.
  const { setItem } = Storage.prototype;
  const spy = vi.spyOn(Storage.prototype, 'setItem').mockImplementation((key, value) => {
    if (key !== settingsKeys.settingsWrittenAt) spend();
    setItem.call(localStorage, key, value);
  });
  const putPartition: SyncDb['putPartition'] = (key, value) => {
    spend();
    return db.putPartition(key, value);
  };
  await migrateAccountSwitch({ db: { ...db, putPartition }, adapters, to }).catch(() => {});
  spy.mockRestore();
  return left < 0;
}

// `losesSettings` puts the settings back to their state before the switch while the databases keep
// what they got, so only the parked state can tell that a switch was under way. With ann next, the
// broken switch to bob is finished first and then undone by another.
test.each([
  { next: 'bob', losesSettings: false },
  { next: 'bob', losesSettings: true },
  { next: 'ann', losesSettings: false },
  { next: 'ann', losesSettings: true },
] as const)('a switch killed at any write loses and leaks nothing: %o', async ({ next, losesSettings }) => {
  let writes = 0;
  for (let wasKilled = true; wasKilled; writes++) {
    // The settings and the library are shared by all rounds and must be emptied, or records of the
    // last round would count in this one. The sync database gets a new name instead.
    localStorage.clear();
    await replaceCollections(null);
    const db = await openSyncDb(`switch-${crypto.randomUUID()}`);
    const clouds = { ann: newCloud(), bob: newCloud() };

    async function signIn(owner: keyof typeof clouds, { pushes = true } = {}) {
      for (const adapter of adapters) adapter.notifyChanged();
      await migrateAccountSwitch({ db, adapters, to: owner });
      // What came back must be here before the cloud is asked.
      const found = [idsOf(await libraryManager.listRaw()), idsOf(promptLibraryManager.list())];
      // The ids were read above, before this engine exists, so they show what the switch itself
      // brought back and not what a pull repaired.
      const engine = createCloudSync({
        db: { ...db, pruneOwners: async () => {} },
        transport: clouds[owner].transport,
        adapters,
        owner: () => owner,
        autoRetry: false,
      });
      await engine.start();
      // Adopting comes after the start and before the flush: it marks the waiting records dirty in
      // this engine, and the flush then carries them to the cloud.
      await adoptLocalOnly(db, adapters, engine.markDirty);
      if (pushes) await engine.flush();
      await engine.stop();
      return found;
    }

    // Bob signs in once with nothing made. Until an account's first merge, its records can't be
    // told from the device's.
    await signIn('bob');
    await make('bob');
    await signIn('bob');
    await signIn('ann');
    await make('ann');
    await signIn('ann');
    await make('ann-waiting');
    // The engine gets to know this record but doesn't push it, so it is ann's although her cloud
    // lacks it. The next one is made after the engine has stopped and belongs to nobody.
    await signIn('ann', { pushes: false });
    await make('nobody');

    const settings = Object.entries(localStorage);
    wasKilled = await killedSwitch(db, 'bob', writes);
    if (losesSettings) {
      localStorage.clear();
      for (const [key, value] of settings) localStorage.setItem(key, value);
    }

    await signIn(next);
    const held = { ann: ['ann', 'ann-waiting'], bob: ['bob'] };
    // The ownerless record goes to whoever signs in first after the kill, and must not show up
    // with the other.
    held[next].push('nobody');
    for (const owner of ['bob', 'ann'] as const) {
      const ids = held[owner];
      expect(await signIn(owner), `${owner}'s device, ${writes} writes`).toEqual([ids, ids]);
      expect(['library', 'prompts'].map(clouds[owner].ids), `${owner}'s cloud`).toEqual([ids, ids]);
    }
    db.close();
  }
  // The loop ends with the first round in which no write was refused, and that round is counted
  // too. The bound makes sure that the kills really hit the switch: with a spy that catches
  // nothing, the loop would end at 1.
  expect(writes).toBeGreaterThan(8);
});
