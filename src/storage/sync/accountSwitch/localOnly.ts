import type { SyncDb } from '@/platform/cloudMedia/syncDb';
import type { SyncBody } from '@/platform/cloudMedia/syncRows';
import type { CloudSyncEngine, SyncedStore } from '../../cloudSync';
import type { CollectionAdapter } from '../adapters/collection';
import { unguarded } from '../records';

/** A record that was made while nobody was signed in. It stays with the device, and goes to the next account. */
export interface LocalOnlyRow {
  store: SyncedStore;
  /** The record's id in the cloud. */
  id: string;
  localId: string;
  body: SyncBody;
  raw: unknown;
}

const partition = 'local-only';

export const readLocalOnly = async (db: SyncDb): Promise<LocalOnlyRow[]> =>
  (await db.getPartition<LocalOnlyRow[]>(partition)) ?? [];

async function neverSynced(db: SyncDb, adapter: CollectionAdapter, owner: string): Promise<LocalOnlyRow[]> {
  const { store } = adapter;
  // Before its first merge, nothing tells an account's records from the device's.
  if (!(await db.isMerged(owner, store))) return [];
  const known = new Set((await db.listMeta(owner, store)).map(({ id }) => id));
  const rows: LocalOnlyRow[] = [];
  for (const localId of await adapter.localKeys()) {
    const id = (await adapter.cloudIdOf?.(localId)) ?? localId;
    // A record that has no cloud form now is parked with the account instead.
    const body = !known.has(id) && (await adapter.snapshot(localId).catch(() => null));
    if (body) rows.push({ store, id, localId, body, raw: await adapter.readRaw(localId) });
  }
  return rows;
}

/** Takes the records that the account never synced out of the collections. They are stored before they are removed. */
export async function setLocalOnlyAside(db: SyncDb, adapters: readonly CollectionAdapter[], owner: string) {
  const found = await Promise.all(adapters.map(adapter => neverSynced(db, adapter, owner)));
  if (found.every(rows => rows.length === 0)) return;
  const rows = [...(await readLocalOnly(db)), ...found.flat()];
  await db.putPartition(partition, [...new Map(rows.map(row => [`${row.store}|${row.id}`, row])).values()]);
  // Items before their folders: should this stop half-way, the items that are left still know their place.
  for (const [index, adapter] of [...adapters.entries()].reverse()) {
    for (const { id } of found[index] ?? []) await adapter.applyFromCloud(id, null, unguarded);
  }
}

/** Gives them to the account that syncs now. Those of stores that don't sync go on waiting. */
export async function adoptLocalOnly(
  db: SyncDb,
  adapters: readonly CollectionAdapter[],
  markDirty: CloudSyncEngine['markDirty'],
): Promise<void> {
  const rows = await readLocalOnly(db);
  if (rows.length === 0) return;
  const left: LocalOnlyRow[] = [];
  for (const row of rows) {
    const adapter = adapters.find(({ store }) => store === row.store);
    if (!adapter) left.push(row);
    else if (row.raw) await adapter.writeRaw(row.localId, row.raw, row.body);
    else await adapter.applyFromCloud(row.id, row.body, unguarded);
    markDirty(row.store, row.localId, 'put');
  }
  await (left.length > 0 ? db.putPartition(partition, left) : db.deletePartition(partition));
  for (const adapter of adapters) adapter.notifyChanged();
}
