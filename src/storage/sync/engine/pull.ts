import type { StoreItem, SyncAdapter } from '../records';
import { applyVersion } from './applyVersion';
import type { SyncContext } from './context';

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
  const { db } = sync;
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
      await adapter.prepare?.(page.items);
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
