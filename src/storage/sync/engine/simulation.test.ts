/*
 * Plays three devices that edit the same records through one sandbox cloud, while requests fail,
 * answers get lost and processes die at random points. Each device keeps its records and sync
 * database across deaths, and every restart puts a new engine on top of them. The seeded generator
 * chooses the actions and faults. After the stormy part, all devices flush and then pull without
 * faults, and their records must equal the last edit of each.
 */
import { openCloud } from '@sandbox/cloud/state';
import type { SandboxContext } from '@sandbox/context';
import { createRouter, type SandboxRequest } from '@sandbox/router';
import { addCloudRecordRoutes } from '@sandbox/routes/cloudRecords';
import { seededRandom } from '@tests/builders/seededRandom';
import { expect, test, vi } from 'vitest';
import { isSameChange, type SyncDb } from '@/platform/cloudMedia/syncDb';
import type { SyncBody, SyncMetaRow, SyncOutboxRow } from '@/platform/cloudMedia/syncRows';
import type { SyncAdapter } from '../records';
import { createStoreTransport } from '../transports';
import { createCloudSync, type RecordSyncEngine } from './engine';

// Every request is the one account's.
vi.mock('@sandbox/site/adminAccess', async original => ({
  ...(await original<object>()),
  createAdminAccess: () => ({
    forAccount: (answer: (user: object, request: unknown) => unknown) => (request: unknown) =>
      answer({ id: 1 }, request),
  }),
}));
// The engine's start adds listeners to both. They may do nothing, since the test calls pullNow and
// flush itself.
for (const name of ['window', 'document']) vi.stubGlobal(name, { addEventListener() {} });

/**
 * Answers like fetch, but hands each request straight to the router's handler. It is called once
 * per simulation, so the three devices share what the cloud holds.
 */
function sandboxRoutes() {
  const router = createRouter();
  addCloudRecordRoutes({ router, cloud: openCloud() } as SandboxContext);
  return async (address: string, { method = 'GET', body }: RequestInit = {}) => {
    // URL can't parse a bare path, so a made-up origin takes the place of the prefix, and the rest
    // is what the router looks up.
    const { pathname, searchParams: query } = new URL(address.replace('/api/admin', 'http://sandbox'));
    const route = router.find(method, pathname);
    const request = { method, query, params: route?.params, json: () => JSON.parse(String(body)) };
    const reply = await route?.handler(request as SandboxRequest, undefined as never);
    return new Response(reply?.body as string, { status: reply?.status });
  };
}

/** The sync database of one account and one store. */
function memoryDb() {
  const [outbox, metas] = [new Map<string, SyncOutboxRow>(), new Map<string, SyncMetaRow>()];
  let [cursor, isMerged] = [0, false];
  const byId =
    <Result>(use: (id: string) => Result) =>
    (_owner: string, _store: string, id: string) =>
      use(id);
  return {
    putOutbox: (row: SyncOutboxRow) => outbox.set(row.id, row),
    getOutbox: byId(id => outbox.get(id) ?? null),
    deleteOutbox: byId(id => outbox.delete(id)),
    listOutbox: () => [...outbox.values()],
    pendingCount: () => outbox.size,
    // Removes the row only if it is still the change that was sent. An edit made during the
    // request has replaced it and must keep waiting.
    settleOutbox: (row: SyncOutboxRow) => isSameChange(outbox.get(row.id), row) && outbox.delete(row.id),
    putMeta: (row: SyncMetaRow) => metas.set(row.id, row),
    getMeta: byId(id => metas.get(id) ?? null),
    deleteMeta: byId(id => metas.delete(id)),
    listMeta: () => [...metas.values()],
    getCursor: () => cursor,
    setCursor: (_owner: string, _store: string, seq: number) => (cursor = seq),
    // One flag stands for every store and for the account: a merge asks about all synced stores,
    // though a device here has only one.
    isMerged: () => isMerged,
    setMerged: () => (isMerged = true),
    pruneOwners() {},
  };
}

async function simulate(seed: number) {
  const random = seededRandom(seed);
  const below = (count: number) => Math.floor(random() * count);
  const send = sandboxRoutes();
  /** What the last hand to touch each record left. */
  const expected = new Map<string, SyncBody>();
  const exceptions: unknown[] = [];
  const counts = { edits: 0, kills: 0, lostAnswers: 0 };
  // All devices share this clock and each edit moves it on by a second, so no two edits tie and
  // the last one is also the latest by time.
  let [clock, isCalm] = [1e12, true];
  // While calm, nothing goes wrong and no random number is drawn.
  const happens = (chance: number) => !isCalm && random() < chance;

  function newDevice() {
    // These two outlive a death; boot replaces only the engine and its wrappers.
    const [records, disk] = [new Map<string, SyncBody>(), memoryDb()];
    /** A deletion that dies before it is noted can't be told from a loss, so the cloud keeps that record. */
    let unnotedDeletions = 0;
    let life: { engine: RecordSyncEngine; isDead: boolean; death: Promise<void> };
    let isOnline = true;

    // Edits 0 to 24 touch r0 to r11, the next 25 touch r1 to r12, and edit 250 falls within r10 to
    // r21. The record changes before markDirty is called, as the engine takes its snapshot later.
    function edit() {
      // Now and then the range moves on, which leaves records that nobody touches again.
      const id = `r${Math.floor(counts.edits++ / 25) + below(12)}`;
      clock += 1000;
      const op = records.has(id) && random() < 0.25 ? 'delete' : 'put';
      for (const held of [records, expected]) op === 'put' ? held.set(id, { at: clock }) : held.delete(id);
      if (op === 'delete') unnotedDeletions++;
      life.engine.markDirty('prompts', id, op);
    }

    function boot() {
      let die = () => {};
      /** Before each read, write and request, the user may act and the process may end. */
      const interruptible =
        <Args extends unknown[], Result>(work: (...args: Args) => Result) =>
        async (...args: Args) => {
          // Puts off the work even when nothing happens, so `own`, which is declared further down,
          // is set by the time it is read.
          await null;
          if (!own.isDead && happens(0.02)) edit();
          if (!own.isDead && unnotedDeletions === 0 && happens(0.006)) die();
          // A promise that never settles freezes the engine in the middle of a step, so a dead
          // process writes and sends nothing more.
          if (own.isDead) await new Promise(() => {});
          return work(...args);
        };
      const db = {
        ...disk,
        // The count falls in the same step as the write, so a death can't come between them.
        putOutbox(row: SyncOutboxRow) {
          if (row.op === 'delete') unnotedDeletions--;
          disk.putOutbox(row);
        },
      };
      const adapter: SyncAdapter = {
        store: 'prompts',
        listLocal: interruptible(() => [...records].map(([id, body]) => ({ id, body }))),
        snapshot: interruptible((id: string) => records.get(id) ?? null),
        // The pull doesn't wait for this call, so it writes at once, with no edit or death in
        // between.
        prepare(items) {
          for (const { id, body } of items) records.set(id, body);
        },
        // The interruption comes before the guard runs, so an edit made at the last moment must be
        // noticed by the guard's own check, or the write would overwrite it.
        applyFromCloud: async (id, body, guarded) =>
          await interruptible(guarded)(() => (body ? records.set(id, body) : records.delete(id))),
        notifyChanged() {},
      };
      const network = async (address: string, init?: RequestInit) => {
        if (!isOnline) throw new TypeError('offline');
        // Here the cloud never sees the request. With a lost answer, below, it has already carried
        // the request out, so the engine will send a change again that was applied.
        if (happens(0.04)) return new Response('', { status: 503 });
        const response = await send(address, init);
        if (!happens(0.08)) return response;
        counts.lostAnswers++;
        throw new TypeError('no answer');
      };
      const engine = createCloudSync({
        db: Object.fromEntries(
          Object.entries(db).map(([name, work]) => [name, interruptible(work as () => unknown)]),
        ) as unknown as SyncDb,
        transport: createStoreTransport(interruptible(network) as never),
        adapters: [adapter],
        owner: () => 'ann',
        now: () => clock,
        // Waits take no time. Below, pushing is left to flush, and the low limits make five
        // waiting changes a batch and have pulls ask for five records at a time.
        sleep: async () => {},
        autoRetry: false,
        batchThreshold: 4,
        pullPage: 5,
        // Failed requests are expected and not collected. A LOCAL_ code would mean that the engine
        // believes records were lost, which never happens to these devices.
        report: report => /^(EXCEPTION|LOCAL_)/.test(report.code) && exceptions.push(report),
      });
      const own = { engine, isDead: false, death: Promise.resolve() };
      own.death = new Promise(resolve => {
        // The flag is set before stop, which clears the engine's timers. Stop isn't awaited, as
        // the writes it waits for may be frozen.
        die = () => {
          own.isDead = true;
          counts.kills++;
          void engine.stop();
          resolve();
        };
      });
      life = own;
    }

    /** A device that is killed on the way is started again. */
    async function run(work: (engine: RecordSyncEngine) => Promise<unknown>): Promise<void> {
      // markDirty returns before its writes are done, so this gives them a turn before the next
      // action.
      const atRest = () => new Promise(setImmediate);
      // The work of a dead engine never ends, so without the race the simulation would hang. A
      // start can die as well, and is then repeated until one survives.
      await Promise.race([work(life.engine).then(atRest), life.death]);
      if (life.isDead) await start();
    }
    function start() {
      boot();
      return run(engine => engine.start());
    }

    const setOnline = (value: boolean) => (isOnline = value);
    return { records, disk, start, run, edit, setOnline, stop: () => life.engine.stop() };
  }

  const devices = [newDevice(), newDevice(), newDevice()] as const;
  for (const device of devices) await device.start();
  isCalm = false;
  // Half of the turns edit, a fifth flush, a fifth pull, about a tenth switch the network and one
  // in 200 merges fully.
  for (let turn = 0; turn < 3000; turn++) {
    const [device, dice] = [devices[below(3) as 0], random()];
    if (dice < 0.5) await device.run(async () => device.edit());
    else if (dice < 0.7) await device.run(engine => engine.flush());
    else if (dice < 0.9) await device.run(engine => engine.pullNow());
    else if (dice < 0.995) device.setOnline(random() < 0.6);
    else await device.run(engine => engine.fullMerge());
  }

  isCalm = true;
  for (const device of devices) device.setOnline(true);
  // Every device flushes before any pulls, so that even the first to pull finds the changes of all
  // three.
  for (const device of devices) await device.run(engine => engine.flush());
  for (const device of devices) await device.run(engine => engine.pullNow());
  for (const device of devices) await device.stop();
  return { devices, expected, exceptions, counts };
}

/**
 * SYNC_SEEDS=7,8 runs just those two, for instance to repeat a failing seed.
 */
const seeds = process.env.SYNC_SEEDS?.split(',').map(Number) ?? [1, 2, 3];

test.each(seeds)('three devices end with the last change of every record (SYNC_SEEDS=%i)', async seed => {
  const { devices, expected, exceptions, counts } = await simulate(seed);
  expect(exceptions).toEqual([]);
  for (const { records, disk } of devices) {
    expect(Object.fromEntries(records)).toEqual(Object.fromEntries(expected));
    expect(disk.pendingCount()).toBe(0);
  }
  // Guards against a run that passes because too little happened. The minimum makes both kills and
  // lost answers exceed 30.
  expect(counts.edits).toBeGreaterThan(1500);
  expect(Math.min(counts.kills, counts.lostAnswers)).toBeGreaterThan(30);
});
