import { isSameChange } from '@/platform/cloudMedia/syncDb';
import { syncedStores } from '../../cloudSync';
import { digestOf } from '../digest';
import { type SyncAdapter, unguarded } from '../records';
import type { SyncContext } from './context';
import { pullStore } from './pull';

/** The runs that look at every record, for what the outbox and the cursors can't know. */
export function createRepairs(sync: SyncContext, owner: string) {
  const { db, ledger } = sync;

  /** Queues what was changed while no engine ran. Answers what the store holds and lacks; nothing when it threw. */
  async function queueUnsynced(adapter: SyncAdapter, mode: 'merge' | 'reconcile') {
    const { store } = adapter;
    sync.state.store = store;
    try {
      await ledger.whenWritten();
      const [locals, metas, outbox] = await Promise.all([
        adapter.listLocal(),
        db.listMeta(owner, store),
        db.listOutbox(owner, store),
      ]);
      const metaById = new Map(metas.map(meta => [meta.id, meta]));
      const queued = new Map(outbox.map(row => [row.id, row]));
      for (const { id, body } of locals) {
        const [meta, waiting] = [metaById.get(id), queued.get(id)];
        // A change that waits may be older than the record.
        const accounted = [
          meta?.lastSyncedHash,
          meta?.incomingHash,
          waiting?.body && (await digestOf(waiting.body)),
        ];
        if (accounted.includes(await digestOf(body))) continue;
        if (!sync.worksFor(owner)) return undefined;
        const ownTime = mode === 'merge' ? (adapter.updatedAtOf?.(body) ?? meta?.localUpdatedAt) : undefined;
        await ledger.write(async () => {
          const latest = await db.getOutbox(owner, store, id);
          if (latest && !isSameChange(waiting, latest)) return;
          await ledger.queue({ owner, store, id }, body, ownTime ?? sync.serverNow());
        });
      }
      // The user may have deleted a record while the lists were read.
      await ledger.whenWritten();
      const known = new Set([...locals, ...(await db.listOutbox(owner, store))].map(({ id }) => id));
      // Records that were on their way from the cloud when the studio ended come with the next pull.
      const missing = metas.filter(({ id, incomingHash }) => !incomingHash && !known.has(id)).length;
      return { missing, localCount: locals.length, metaCount: metas.length };
    } catch (error) {
      sync.reportException('reconcile', error);
      return undefined;
    }
  }

  /** Records that were saved on two devices before they first met are kept once, as the cloud has them. */
  async function dropDuplicates(adapter: SyncAdapter, inCloud: ReadonlySet<string>) {
    const { store, dedupeKey } = adapter;
    if (!dedupeKey) return;
    const locals = await adapter.listLocal();
    const keys = new Set(locals.flatMap(({ id, body }) => (inCloud.has(id) && dedupeKey(body)) || []));
    let hasDropped = false;
    for (const { id, body } of locals) {
      if (inCloud.has(id) || !keys.has(dedupeKey(body) ?? '')) continue;
      if ((await db.getMeta(owner, store, id))?.lastSyncedHash) continue;
      await adapter.applyFromCloud(id, null, unguarded);
      await db.deleteOutbox(owner, store, id);
      await db.deleteMeta(owner, store, id);
      hasDropped = true;
    }
    if (hasDropped) sync.announce(adapter);
  }

  /** Changes that still wait have outlived their records: they are the only copy. */
  async function restoreOrphans(adapter: SyncAdapter) {
    const present = new Set((await adapter.listLocal()).map(({ id }) => id));
    const orphans = (await db.listOutbox(owner, adapter.store)).filter(({ id }) => !present.has(id));
    let hasRestored = false;
    for (const orphan of orphans) {
      const isUndisturbed = ledger.watchWrites();
      const body = await ledger.steadily(orphan, waiting => waiting?.body);
      if (!body) continue;
      await adapter.applyFromCloud(orphan.id, body, async write => {
        if (isUndisturbed()) await write();
      });
      hasRestored = true;
    }
    if (hasRestored) sync.announce(adapter);
  }

  async function unmergedOf(adapters: readonly SyncAdapter[]) {
    const merged = await Promise.all(adapters.map(({ store }) => db.isMerged(owner, store)));
    return adapters.filter((_, index) => !merged[index]);
  }

  async function merge(adapters: readonly SyncAdapter[]) {
    const firstTimers = await unmergedOf(adapters);
    const seen = new Map<SyncAdapter, Set<string>>();
    for (const adapter of adapters) if (await queueUnsynced(adapter, 'merge')) seen.set(adapter, new Set());
    let isWhole = seen.size === adapters.length;
    for (const { store } of seen.keys()) await db.setCursor(owner, store, 0);
    for (const [adapter, ids] of seen) {
      const outcome = await pullStore(sync, owner, adapter, ids);
      if (outcome === 'fail' || outcome === 'reset') return;
      isWhole &&= outcome === 'ok';
    }
    if (!isWhole) return;
    for (const [adapter, ids] of seen) if (firstTimers.includes(adapter)) await dropDuplicates(adapter, ids);
    for (const adapter of adapters) await restoreOrphans(adapter);
    for (const { store } of adapters) await db.setMerged(owner, store);
    const merged = await Promise.all(syncedStores.map(store => db.isMerged(owner, store)));
    if (merged.every(Boolean)) await db.setMerged(owner);
  }

  /** Compares both sides record by record. */
  const fullMerge = (adapters: readonly SyncAdapter[] = sync.adapters) => merge(adapters).finally(sync.kick);

  /** Whether all stores need a full merge. Nothing that is merely missing here is ever deleted in the cloud. */
  async function reconcileStore(adapter: SyncAdapter): Promise<boolean> {
    const { store } = adapter;
    const found = await queueUnsynced(adapter, 'reconcile');
    if (!found?.missing) return false;
    const isMuch = found.missing > Math.max(20, Math.floor(found.metaCount / 10));
    const code = isMuch || found.localCount === 0 ? 'LOCAL_DATA_LOST' : 'LOCAL_MISSING';
    sync.report?.({ store, kind: 'reconcile', code, count: found.missing });
    if (isMuch || code === 'LOCAL_MISSING') return isMuch;
    await db.setCursor(owner, store, 0);
    const outcome = await pullStore(sync, owner, adapter, new Set());
    if (outcome === 'ok') await restoreOrphans(adapter);
    return outcome === 'reset';
  }

  /** Finds what was changed or lost on this device since the last start. */
  async function reconcile(adapters: readonly SyncAdapter[] = sync.adapters) {
    for (const adapter of adapters) if (await reconcileStore(adapter)) return fullMerge();
    sync.kick();
  }

  async function pullAll() {
    if (sync.state.isAuthBlocked) return;
    for (const adapter of sync.adapters) {
      const outcome = await pullStore(sync, owner, adapter);
      if (outcome === 'reset') return fullMerge();
      if (outcome === 'fail') return;
    }
  }

  /** The work that a start has to do first. */
  async function catchUp() {
    const unmerged = await unmergedOf(sync.adapters);
    if (unmerged.length > 0) await fullMerge(unmerged);
    if (unmerged.length === sync.adapters.length) return;
    const stillUnmerged = await unmergedOf(unmerged);
    await reconcile(sync.adapters.filter(adapter => !stillUnmerged.includes(adapter)));
    await pullAll();
  }

  return { fullMerge, reconcile, pullAll, catchUp };
}
