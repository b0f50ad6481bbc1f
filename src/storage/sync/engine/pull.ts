import { digestOf } from '../digest';
import type { StoreItem, SyncAdapter } from '../records';
import { applyVersion } from './applyVersion';
import type { SyncContext } from './context';
import { rowName } from './ledger';

/** "fail": the cloud or the account is gone, so no other store needs trying. "error": this store threw. */
export type PullOutcome = 'ok' | 'reset' | 'fail' | 'error';

/**
 * Writes what other devices changed in one store since its cursor. With `seen`, which gathers the ids, bodies are
 * written even when they are known: the local copy may be lost.
 */
export async function pullStore(
  sync: SyncContext,
  owner: string,
  adapter: SyncAdapter,
  seen?: Set<string>,
): Promise<PullOutcome> {
  const { db, ledger } = sync;
  const { store } = adapter;
  let hasApplied = false;

  async function take(item: StoreItem) {
    const name = { owner, store, id: item.id };
    const isTaken = await applyVersion(sync, adapter, name, item, (waiting, meta, hash) => {
      if (waiting && waiting.localUpdatedAt >= item.clientUpdatedAt) return false;
      return Boolean(seen || meta?.incomingHash) || hash !== meta?.lastSyncedHash;
    });
    hasApplied ||= isTaken;
  }

  async function prepare(items: readonly StoreItem[]) {
    if (!adapter.prepare) return;
    const isUndisturbed = ledger.watchWrites();
    await ledger.whenWritten();
    const unknown: StoreItem[] = [];
    for (const item of items) {
      const { id, body, deleted } = item;
      if (deleted || (await db.getOutbox(owner, store, id)) || (await db.getMeta(owner, store, id))) continue;
      // After a crash, this tells them from records that were made here.
      const incomingHash = await digestOf(body);
      await db.putMeta({ ...rowName({ owner, store, id }), localUpdatedAt: 0, incomingHash });
      unknown.push(item);
    }
    if (sync.worksFor(owner) && isUndisturbed()) adapter.prepare(unknown);
  }

  async function pullPages(): Promise<PullOutcome> {
    let cursor = await db.getCursor(owner, store);
    while (sync.worksFor(owner)) {
      const result = await sync.request(() => sync.transport.pull(store, cursor, sync.pullPage));
      const page = result.ok && result.data;
      if (!page) {
        await sync.handleFailure(result, store, 'pull');
        return 'fail';
      }
      if (page.resetRequired) return 'reset';
      if (typeof page.nextCursor !== 'number') return 'fail';
      await prepare(page.items);
      for (const item of page.items) {
        if (!sync.worksFor(owner)) return 'fail';
        seen?.add(item.id);
        await take(item);
      }
      cursor = page.nextCursor;
      await db.setCursor(owner, store, cursor);
      if (!page.hasMore) return 'ok';
    }
    return 'fail';
  }

  sync.state.store = store;
  try {
    return await pullPages();
  } catch (error) {
    sync.reportException('pull', error);
    return 'error';
  } finally {
    if (hasApplied) sync.announce(adapter);
  }
}
