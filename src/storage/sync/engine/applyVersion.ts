import { isSameChange } from '@/platform/cloudMedia/syncDb';
import type { SyncMetaRow, SyncOutboxRow } from '@/platform/cloudMedia/syncRows';
import { betweenEdits } from '../../editLock';
import { digestOf } from '../digest';
import type { StoreVersion, SyncAdapter } from '../records';
import type { SyncContext } from './context';
import { type RecordName, rowName } from './ledger';

const deletion = 'deleted';

type Wish = (waiting: SyncOutboxRow | null, meta: SyncMetaRow | null, hash: string) => boolean;

/**
 * Writes the cloud's version of a record if it `isWanted`, and answers whether it was. An adapter may need a while before
 * it writes; should the user change something meanwhile, in any window, the question is asked again.
 */
export async function applyVersion(
  { db, ledger }: SyncContext,
  adapter: SyncAdapter,
  name: RecordName,
  version: StoreVersion,
  isWanted: Wish,
): Promise<boolean> {
  const body = version.deleted ? null : version.body;
  const incomingHash = body ? await digestOf(body) : deletion;
  let isOvertaken: boolean;
  do {
    const isUndisturbed = ledger.watchWrites();
    await ledger.whenWritten();
    const waiting = await db.getOutbox(name.owner, name.store, name.id);
    const meta = await ledger.metaOf(name);
    if (!isWanted(waiting, meta, incomingHash)) return false;
    // After a crash, this tells the cloud's version from an edit that was never noted.
    await db.putMeta({ ...rowName(name), localUpdatedAt: 0, ...meta, incomingHash });
    isOvertaken = false;
    await adapter.applyFromCloud(name.id, body, write =>
      betweenEdits(async () => {
        const latest = await db.getOutbox(name.owner, name.store, name.id);
        isOvertaken = !isUndisturbed() || (waiting ? !isSameChange(latest, waiting) : Boolean(latest));
        if (!isOvertaken) await write();
      }),
    );
  } while (isOvertaken);
  await ledger.agree(name, body, version.clientUpdatedAt);
  return true;
}
