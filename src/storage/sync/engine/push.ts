/*
 * Carries an account's waiting changes to the cloud, store after store, and books the answers. For
 * each store, pushStore reads the outbox and sends a few changes one by one, or many in batches of
 * limited size. Answers about a record end in settle, which brings the ledger, the local store and
 * the outbox into line. A failure that isn't a final refusal travels back up to pushAll, which
 * hands it to the context and leaves the remaining stores for another push.
 */
import { isSameChange } from '@/platform/cloudMedia/syncDb';
import type { SyncOutboxRow } from '@/platform/cloudMedia/syncRows';
import { canonicalBytes } from '../digest';
import type { StorePushItem, StorePushResult, StoreResult, SyncAdapter } from '../records';
import { applyVersion } from './applyVersion';
import { codeOf, type SyncContext } from './context';

const batchMaxItems = 200;
const batchMaxBytes = 3.5 * 1024 * 1024;

const permanentCodes = ['STORE_ITEM_TOO_LARGE', 'INLINE_MEDIA_NOT_ALLOWED', 'STORE_ITEM_LIMIT'];

/** Whether a refusal is final for a record. "Too large" or "malformed" doesn't say which of several records it means. */
const isPermanent = ({ status, code = '' }: StoreResult, rowCount: number) =>
  permanentCodes.includes(code) || (rowCount === 1 && (status === 413 || code === 'INVALID_PARAMS'));

/**
 * A batch refused this way is sent again record by record, to find the one at fault: a 413 isn't
 * final for 30 records, but it is for one alone. 401 and 429 concern the login and the pace, so
 * splitting the batch wouldn't help.
 */
const blamesTheRequest = ({ status }: StoreResult) =>
  status >= 400 && status < 500 && status !== 401 && status !== 429;

interface Outgoing {
  row: SyncOutboxRow;
  item: StorePushItem;
}

/**
 * Keeps the order and opens a new chunk when the next change would pass either limit, so 450 small
 * changes go as 200, 200 and 50. A change that is larger than the byte limit by itself still gets
 * a chunk.
 */
function chunksOf(changes: readonly Outgoing[]): Outgoing[][] {
  const chunks: Outgoing[][] = [];
  let bytes = 0;
  for (const change of changes) {
    const size = canonicalBytes(change.item).length + 1;
    const last = chunks.at(-1);
    if (last && last.length < batchMaxItems && bytes + size <= batchMaxBytes) last.push(change);
    else {
      chunks.push([change]);
      bytes = 0;
    }
    bytes += size;
  }
  return chunks;
}

/** Sends the waiting changes of one store. Answers the failure that ended it, if one did. */
async function pushStore(sync: SyncContext, owner: string, adapter: SyncAdapter) {
  const { db, ledger, transport } = sync;
  const { store } = adapter;
  let hasApplied = false;

  /** Other devices are told when a medium won't follow. */
  async function outgoing(row: SyncOutboxRow): Promise<Outgoing> {
    const { id, body = {}, localUpdatedAt: clientUpdatedAt } = row;
    if (row.op === 'delete') return { row, item: { id, clientUpdatedAt, delete: true } };
    const hash = adapter.mediaHashOf?.(body);
    // The media state goes into a copy for the cloud. The row keeps its own body, which is the one
    // that settle agrees on.
    const failure = hash && (await sync.uploadFailed?.(hash));
    const mediaState = failure === 'FILE_TOO_LARGE' ? 'local-only' : 'upload-failed';
    return { row, item: { id, clientUpdatedAt, body: failure ? { ...body, mediaState } : body } };
  }

  async function settle(row: SyncOutboxRow, { applied, current, error }: StorePushResult) {
    // Changes that were marked while the request ran get into the outbox first, so the steps below
    // see them.
    await ledger.whenWritten();
    if (error) await ledger.refuse(row, error);
    else if (applied || !current) await ledger.agree(row, row.body ?? null, row.localUpdatedAt);
    else {
      // The row stays, so that the account hears of the winner at its next push.
      const isLatest = (waiting: SyncOutboxRow | null) => isSameChange(waiting, row) && sync.worksFor(owner);
      // When the cloud's version wasn't taken, the row must not be settled.
      if (!(await applyVersion(sync, adapter, row, current, isLatest))) return;
      hasApplied = true;
    }
    await db.settleOutbox(row);
  }

  async function pushSingly(changes: readonly Outgoing[]) {
    for (const { row, item } of changes) {
      if (!sync.worksFor(owner)) return undefined;
      const result = await sync.request(() =>
        'body' in item
          ? transport.putItem(store, item.id, item.body, item.clientUpdatedAt)
          : transport.deleteItem(store, item.id, item.clientUpdatedAt),
      );
      // A success without data counts as applied.
      if (result.ok) await settle(row, result.data ?? { applied: true });
      else if (isPermanent(result, 1)) await settle(row, { applied: false, error: codeOf(result) });
      else return result;
    }
    return undefined;
  }

  async function pushChunk(chunk: readonly Outgoing[]) {
    const items = chunk.map(({ item }) => item);
    const result = await sync.request(() => transport.batch(store, items));
    if (!result.ok && !isPermanent(result, chunk.length)) {
      return blamesTheRequest(result) ? pushSingly(chunk) : result;
    }
    const answers = new Map(result.data?.results?.map(answer => [answer.id, answer]));
    for (const { row } of chunk) {
      // A final refusal of the whole batch holds for each of its rows. After a success, a row that
      // the cloud didn't mention simply keeps waiting.
      const answer = result.ok ? answers.get(row.id) : { applied: false, error: codeOf(result) };
      if (answer) await settle(row, answer);
    }
    return undefined;
  }

  try {
    const changes = await Promise.all((await db.listOutbox(owner, store)).map(outgoing));
    // With a threshold of 20, 20 changes go singly and 21 go in batches.
    if (changes.length <= sync.batchThreshold) return await pushSingly(changes);
    for (const chunk of chunksOf(changes)) {
      const failure = sync.worksFor(owner) && (await pushChunk(chunk));
      if (failure) return failure;
    }
    return undefined;
  } finally {
    // Runs after a failure too, since versions applied before it are already in the store.
    if (hasApplied) sync.announce(adapter);
  }
}

/** Sends all that waits. Without `retry` a failure is only reported. */
export async function pushAll(sync: SyncContext, owner: string, retry = true): Promise<void> {
  if (sync.state.isAuthBlocked) return;
  await sync.ledger.whenWritten();
  for (const adapter of sync.adapters) {
    sync.state.store = adapter.store;
    const failure = await pushStore(sync, owner, adapter);
    if (failure) return sync.handleFailure(failure, adapter.store, 'push', retry);
  }
  // Only a run without a failure gets here, so a partial success doesn't shorten the next wait.
  sync.state.backOffMs = 0;
}
