import type { Persistence } from '@/storage/collections/databases';
import type { PatientStore } from '@/storage/collections/patientStore';
import { orderId, placeId, stemOf } from './places';
import type { OrderPlace, OrderRecord, OrderState, RunRecord } from './records';

const keptMs = 30 * 24 * 60 * 60_000;
/** Results that are files already wait for their project, which may not be opened for months. */
const keptFilesMs = 12 * keptMs;

export const lifeOf = ({ isKept }: OrderRecord) => (isKept ? keptFilesMs : keptMs);

/** Something is still to reach its place. */
export const isUnderWay = ({ state, isShown }: OrderRecord) =>
  !isShown && state !== 'noted' && state !== 'delivered';

/** Whether the stored order, for the same wish, was made after this one. */
export const isOutdated = (record: OrderRecord, stored: OrderRecord) => record.notedAt < stored.notedAt;

export interface LedgerCollaborators {
  orders: Persistence<OrderRecord>;
  /**
   * The same records, for changes that must be written sooner or later: a full disk may not lose them. An order that is
   * written is no longer in the air.
   */
  progress: PatientStore<OrderRecord>;
  /** The place, in the project to which its node has been moved meanwhile. */
  placeNow(place: OrderPlace): OrderPlace;
  inTheAir: Set<string>;
  now(): number;
}

/** The records of all orders, each written before what it tells of can be lost. */
export function createLedger({ orders, progress, placeNow, inTheAir, now }: LedgerCollaborators) {
  const find = async (id: string) => (await progress.all(id)).find(record => record.id === id);

  /** The orders for this very place. */
  const ordersAt = async ({ part = '', ...node }: OrderPlace) =>
    (await progress.all(stemOf({ ...node, part }))).filter(
      ({ place }) => placeId(place) === placeId({ ...node, part }),
    );

  const atPlace = (record: OrderRecord, place: OrderPlace): OrderRecord => ({
    ...record,
    place,
    id: orderId({ ...record, place }, record.wish),
  });

  /** Where this page has found each of them: an undone move leads back there. */
  const origins = new WeakMap<OrderRecord | RunRecord, OrderPlace>();
  function whereNow(record: OrderRecord | RunRecord): OrderPlace {
    const origin = origins.get(record) ?? record.place;
    origins.set(record, origin);
    return placeNow(origin);
  }

  /** The node may have been moved while its order was under way. */
  function followNode(record: OrderRecord) {
    const { id } = record;
    Object.assign(record, atPlace(record, whereNow(record)));
    if (inTheAir.delete(id)) inTheAir.add(record.id);
  }

  function newRecord(run: RunRecord, kind: string, wish: string): OrderRecord {
    const { place, accountId } = run;
    const record: OrderRecord = {
      id: orderId(run, wish),
      runs: [run.id],
      kind,
      place,
      wish,
      accountId,
      state: 'noted',
      notedAt: now(),
      changedAt: now(),
    };
    origins.set(record, origins.get(run) ?? place);
    return record;
  }

  function followRun(run: RunRecord) {
    run.place = whereNow(run);
  }

  /** Before anything is sent. What can't be noted isn't ordered. */
  async function note(record: OrderRecord, state: OrderState) {
    followNode(record);
    const noted = { ...record, state, changedAt: now() };
    await orders.put(noted).catch(cause => {
      throw new Error('生成没有开始，也没有扣费：任务记录无法保存到本机。请检查磁盘空间后重试', { cause });
    });
    // Also to the patient store: an earlier state that waits there would take this one's place.
    await progress.put(noted);
    Object.assign(record, noted);
  }

  async function advance(record: OrderRecord, changes: Partial<OrderRecord>) {
    followNode(record);
    Object.assign(record, { changedAt: now() }, changes);
    await progress.put({ ...record });
  }

  function forget(record: OrderRecord) {
    followNode(record);
    inTheAir.delete(record.id);
    return progress.remove([record.id]);
  }

  return { ordersAt, find, atPlace, followRun, newRecord, note, advance, forget };
}

export type Ledger = ReturnType<typeof createLedger>;
