/** A synced record. A deleted one stays as a tombstone, so that other devices hear of it. */
interface StoredRecord {
  id: string;
  body: unknown;
  deleted: boolean;
  clientUpdatedAt: number;
  /** The record's place in the order of writes. */
  seq: number;
}

/** The records of one of an account's stores. */
export interface RecordStore {
  seq: number;
  /** By id, behind a prefix: an id may be any text. */
  records: Record<string, StoredRecord>;
}

export interface RecordWrite {
  id: string;
  body?: unknown;
  delete?: boolean;
  /** The time of the change on its device. Left out, the write always wins. */
  clientUpdatedAt?: number;
}

export const newRecordStore = (): RecordStore => ({ seq: 0, records: {} });

const shown = ({ body, deleted, clientUpdatedAt }: StoredRecord) => ({ body, deleted, clientUpdatedAt });

/** The later stamp wins; the loser is told what the cloud holds. */
export function writeRecord(store: RecordStore, write: RecordWrite) {
  const { id, clientUpdatedAt } = write;
  const current = store.records[`#${id}`];
  if (current && clientUpdatedAt !== undefined && current.clientUpdatedAt >= clientUpdatedAt) {
    return { id, applied: false, current: shown(current) };
  }
  const deleted = write.delete === true;
  store.records[`#${id}`] = {
    id,
    body: deleted ? {} : write.body,
    deleted,
    clientUpdatedAt: clientUpdatedAt ?? Date.now(),
    seq: ++store.seq,
  };
  return { id, applied: true };
}

/** The records written after a cursor. A cursor beyond the store's end stems from before a reset. */
export function pullRecords(store: RecordStore, since: number, limit: number) {
  const later = Object.values(store.records)
    .filter(({ seq }) => seq > since)
    .sort((a, b) => a.seq - b.seq);
  const page = later.slice(0, limit);
  return {
    items: page.map(record => ({ id: record.id, ...shown(record) })),
    nextCursor: page.at(-1)?.seq ?? since,
    hasMore: later.length > limit,
    resetRequired: since > store.seq,
  };
}
