import { untilAborted } from '@/common/async';
import { canonicalJson } from '@/common/canonicalJson';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { hasTaskFailed, TaskFailedError } from '@/models/tasks/taskFailedError';
import { isEndpointMissing } from '@/models/tasks/taskQuery';
import {
  classifyDeliveryOutcome,
  markOutcomeUnknown,
  unmarkOutcome,
} from '@/models/transport/deliveryOutcome';
import { statusOf } from '@/models/transport/errors';
import type { PaidOrder } from '@/models/transport/paidOrder';
import { isTransientFailure } from '@/models/transport/retry';
import type { Persistence } from '@/storage/collections/databases';
import type { PatientStore } from '@/storage/collections/patientStore';
import { RefusedMediaError } from '@/storage/media/assetBytes';
import type { Presence } from './presence';
import type {
  GatewayAccess,
  OrderKind,
  OrderNote,
  OrderPayment,
  OrderPlace,
  OrderRecord,
  OrderState,
  RunRecord,
} from './records';

const log = createLog('orders');

/** Waits between two questions that brought nothing. The last one is for as long as it takes. */
const pausesMs = [1000, 2000, 4000, 8000, 15_000, 30_000];
/** One 404 proves nothing: a task or a link that the upstream doesn't know may be there again. */
const missingMs = 60 * 60_000;
/** Links are good for at least as long. */
const linkMs = 60 * 60_000;
const keptMs = 30 * 24 * 60 * 60_000;
/** What lies here as files waits for its project, which may not be opened for months. */
const keptFilesMs = 12 * keptMs;
/** For whoever has waited for the same order in another window. */
const deliveredMs = 60_000;

export interface BookCollaborators {
  orders: Persistence<OrderRecord>;
  /** The same records, for what must be written sooner or later: also a full disk may not lose it. */
  progress: PatientStore<OrderRecord>;
  runs: Persistence<RunRecord>;
  /** Does the job while no other one, in any window, holds the name. */
  hold<Result>(name: string, job: () => Promise<Result>): Promise<Result>;
  /** Does the job only if the name is free now. */
  unlessHeld(name: string, job: () => Promise<void>): Promise<void>;
  /** The account that is logged in. Who has only a key needs none. */
  accountId(): string | undefined;
  /** Fails, and offers the login, where there is no key to pay with. */
  requireAccess(): void;
  /** Whether this account can be asked for now; without an account it is a key of the user's own. */
  hasAccess(accountId: string | undefined): boolean;
  /** With what it pays, as soon as it is logged in and has its key. */
  accessOf(accountId: string | undefined, signal: AbortSignal): Promise<GatewayAccess>;
  follow(place: OrderPlace): Presence;
  /** The place, in the project to which its node has been moved meanwhile. */
  placeNow(place: OrderPlace): OrderPlace;
  /** The user reads that an earlier order, of which nobody knows more, may have been charged. */
  mayOrderAgain(place: OrderPlace): Promise<boolean>;
  /** Hears what the orders of a place wait for. */
  inTheAir: Set<string>;
  onNote(place: OrderPlace, note: OrderNote | undefined, accountId?: string): void;
  wait(ms: number, signal: AbortSignal): Promise<void>;
  now(): number;
}

interface RunOptions {
  signal: AbortSignal;
  /** The studio goes on with what an earlier page had begun: no hand has asked for it. */
  isResumed?: boolean;
  /** It is paid with a key of the user's own, for a service that no account has to do with. */
  isOwnKey?: boolean;
}

export interface Wish<Task, Made> {
  /** What is wanted, in words that are the same whenever the same is wanted again. */
  wish: string;
  /**
   * Orders it: whatever it sends that costs money takes the payment. Answers what was made, or nothing when
   * it has only told the order's task.
   */
  send(payment: OrderPayment<Task>): Promise<Made | undefined>;
  /** What a document knows of it from an earlier version or another device. That is collected, never ordered. */
  known?: Task;
}

export interface OrderRun {
  /** Who pays: each order waits for that account. Nothing when it is paid with a key of the user's own. */
  accountId?: string;
  /** What was wished for: from this device if it was made before, else from the upstream, and paid for once. */
  order<Task, Made, Product = Made>(
    kind: OrderKind<Task, Made, Product>,
    wish: Wish<Task, Made>,
  ): Promise<Product>;
  /** What is under way for the place, or else what a document knows of it. Orders nothing. */
  collect<Task, Made, Product = Made>(kind: OrderKind<Task, Made, Product>, known?: Task): Promise<Product>;
  /**
   * Its place shows by a link what was ordered last, and the kind makes a file of it. Answers after the first try: the rest
   * goes on by itself, also when the run or the page has ended, and holds up no other order.
   */
  keepShown<Task, Made>(kind: OrderKind<Task, Made, void>, made: Made): Promise<void>;
}

// biome-ignore lint/suspicious/noExplicitAny: what a kind stores is known to that kind alone
type AnyKind = OrderKind<any, any, any>;

export const placeId = ({ projectId = '', id, part = '' }: OrderPlace) =>
  JSON.stringify([projectId, id, part]);

/** Another account's order of the same is another order: whoever is logged in neither gets nor replaces it. */
const orderId = ({ place, accountId = '' }: Pick<RunRecord, 'place' | 'accountId'>, wish: string) =>
  JSON.stringify([placeId(place), accountId, wish]);

/** Something is still to reach its place. */
const isUnderWay = ({ state, isShown }: OrderRecord) =>
  !isShown && state !== 'noted' && state !== 'delivered';

const isOf = (place: OrderPlace, owner: OrderPlace) =>
  place.projectId === owner.projectId &&
  place.id === owner.id &&
  (owner.part === undefined || place.part === owner.part);

/** Whoever stores a medium may have put words of his own around it. */
const isDeadLink = (error: unknown): boolean =>
  error instanceof RefusedMediaError
    ? [200, 403, 404, 410].includes(error.status)
    : error instanceof Error && isDeadLink(error.cause);

const lifeOf = ({ isKept }: OrderRecord) => (isKept ? keptFilesMs : keptMs);

/** What tells a task from others, however much a document has kept of it. */
const taskKey = (task: unknown) => canonicalJson((isRecord(task) && task.taskId) || task);

/** Neither a hand nor this device's book stands behind what would have to be ordered. */
export class NotOrderedHereError extends Error {
  override name = 'NotOrderedHereError';
  override message = '上次生成没有完成，请重新生成。';
}

/** The one place that knows what the user pays for: what was ordered, for whom, by which account, and what came of it. */
export function createBook(collaborators: BookCollaborators) {
  const { orders, progress, runs, hold, unlessHeld, hasAccess, accessOf, inTheAir, onNote, wait, now } =
    collaborators;
  const { placeNow } = collaborators;
  const kinds = new Map<string, () => Promise<AnyKind>>();
  /** What this page fetches though nobody waits for it, by the order's id. */
  const unawaited = new Map<string, AbortController>();

  const find = async (id: string) => (await progress.all()).find(record => record.id === id);

  const atPlace = (record: OrderRecord, place: OrderPlace): OrderRecord => ({
    ...record,
    place,
    id: orderId({ ...record, place }, record.wish),
  });

  /** The node may have been moved while its order was under way. */
  function followNode(record: OrderRecord) {
    const { id } = record;
    Object.assign(record, atPlace(record, placeNow(record.place)));
    if (inTheAir.delete(id)) inTheAir.add(record.id);
  }

  function followRun(run: RunRecord) {
    run.place = placeNow(run.place);
    run.id = placeId(run.place);
  }

  /** Before anything is sent. What can't be noted isn't ordered. */
  async function note(record: OrderRecord, state: OrderState) {
    followNode(record);
    const noted = { ...record, state, changedAt: now() };
    await orders.put(noted).catch(cause => {
      throw new Error('没有下单：本机存不下订单记录。请检查磁盘空间后重试', { cause });
    });
    // Else an earlier state that waits to be written would take its place.
    await progress.put(noted);
    Object.assign(record, noted);
  }

  async function advance(record: OrderRecord, changes: Partial<OrderRecord>) {
    followNode(record);
    Object.assign(record, changes, { changedAt: now() });
    await progress.put({ ...record });
  }

  function forget(record: OrderRecord) {
    followNode(record);
    return progress.remove([record.id]);
  }

  /** With what the order's own account pays. Nobody else's key is used for it. */
  async function accessFor(
    { place, accountId }: Pick<OrderRecord, 'place' | 'accountId'>,
    signal: AbortSignal,
  ) {
    if (hasAccess(accountId)) return accessOf(accountId, signal);
    onNote(place, 'account', accountId);
    const access = await accessOf(accountId, signal);
    onNote(place, undefined);
    return access;
  }

  const newRecord = ({ place, accountId }: RunRecord, kind: AnyKind, wish: string): OrderRecord => ({
    id: orderId({ place, accountId }, wish),
    kind: kind.name,
    place,
    wish,
    accountId,
    state: 'noted',
    notedAt: now(),
    changedAt: now(),
  });

  async function place<Task, Made>(
    run: RunRecord,
    kind: AnyKind,
    { wish, send }: Wish<Task, Made>,
    { whenPresent, signal }: Pick<Presence, 'whenPresent'> & RunOptions,
  ): Promise<OrderRecord> {
    await whenPresent(signal);
    // From its first order on it may go on after a crash.
    await runs.put(run);
    const access = await accessFor(run, signal);
    const record = newRecord(run, kind, wish);
    await note(record, 'noted');
    let hasLeft = false;
    const order = {
      async leaves() {
        // The node may have been deleted while its references were uploaded.
        await whenPresent(signal);
        signal.throwIfAborted();
        hasLeft = true;
        // Another model takes over from one that has refused or failed.
        if (record.state !== 'sent') await note(Object.assign(record, { task: undefined }), 'sent');
        inTheAir.add(record.id);
      },
    } as PaidOrder;
    function accepted(task: Task) {
      // A crash in between would have been taken for an order that was never sent.
      if (!hasLeft) log.error(`${kind.name}: 没有先记下就发出了订单`);
      inTheAir.delete(record.id);
      return advance(record, { state: 'accepted', task });
    }
    try {
      const made = await send({ ...access, order, accepted });
      if (made !== undefined && !hasLeft) log.error(`${kind.name}: 没有先记下就发出了订单`);
      if (made !== undefined) await advance(record, { state: 'made', made });
    } catch (error) {
      if (record.task === undefined) {
        const mayBeCharged = record.state === 'sent' && classifyDeliveryOutcome(error) === 'unknown';
        if (!mayBeCharged) await forget(record);
        throw mayBeCharged ? markOutcomeUnknown(error) : error;
      }
      await judge(record, error);
    } finally {
      inTheAir.delete(record.id);
    }
    return record;
  }

  /** Throws what asking again can't mend. Only the upstream's own word ends an order that it has accepted. */
  async function judge(record: OrderRecord, cause: unknown, missedMs = 0): Promise<void> {
    const error = unmarkOutcome(cause);
    const isMissing = isEndpointMissing(error) || isDeadLink(error);
    const isGone = isMissing && missedMs > missingMs;
    if (isGone || hasTaskFailed(error)) await forget(record);
    if (isGone) throw new TaskFailedError('服务端已经没有这个结果，无法取回', { cause });
    // Whatever keeps a medium from being stored may pass.
    const mayPass = record.made !== undefined || isMissing || isTransientFailure(error);
    if (hasTaskFailed(error) || !mayPass) throw error;
  }

  /** Brings home what was accepted: through outages, full disks and links that have expired. */
  async function bring(
    record: OrderRecord,
    kind: AnyKind,
    signal: AbortSignal,
    { onTried = () => {}, pausing = signal }: { onTried?(): void; pausing?: AbortSignal } = {},
  ): Promise<unknown> {
    let expired: unknown;
    /** What was waited since it was there: a computer that sleeps between two questions has asked only twice. */
    let missedMs = 0;
    for (let attempt = 0; ; attempt++) {
      signal.throwIfAborted();
      try {
        if (record.made === undefined) {
          // A link, say, is an answer itself, and needs no account.
          const made = kind.collect
            ? await untilAborted(signal, kind.collect(record.task, await accessFor(record, signal), expired))
            : record.task;
          await advance(record, { state: 'made', made });
        }
        const kept = kind.keep
          ? kind.keep(record.made, record.place, record.task)
          : Promise.resolve(record.made);
        const product = await untilAborted(signal, kept);
        if (record.isShown) await forget(record);
        // Either may be a whole picture, and all records are read together.
        else await advance(record, { state: 'fetched', product, isKept: !!kind.keep, made: undefined });
        onNote(record.place, undefined);
        return product;
      } catch (error) {
        signal.throwIfAborted();
        await judge(record, error, missedMs);
        onTried();
        onNote(record.place, record.made === undefined ? 'answer' : 'file');
        log.warn(`${record.kind} ${record.state}: 暂时取不到，稍后再试`, error);
        // The upstream gives a fresh address for as long as it has the result.
        if (isDeadLink(error) && record.task !== undefined) {
          expired = record.made;
          record.made = undefined;
        }
        // Where nobody waits, a long film needn't be downloaded each half minute.
        const isUrgent = !record.isShown && (pausing === signal || record.made === undefined);
        const pauseMs = (pausesMs[Math.min(attempt, pausesMs.length - 1)] ?? 0) * (isUrgent ? 1 : 10);
        missedMs = isEndpointMissing(error) || isDeadLink(error) ? missedMs + pauseMs : 0;
        await wait(pauseMs, pausing);
      }
    }
  }

  /**
   * Its pauses end when the order is given up, or when somebody asks for it: he fetches it himself, and may need no file of
   * it. A try that is under way is left alone, since what it stores would be there twice.
   */
  async function fetchUnawaited(id: string, work: (pausing: AbortSignal) => Promise<unknown>) {
    const controller = new AbortController();
    unawaited.set(id, controller);
    await work(controller.signal).finally(() => unawaited.delete(id));
  }

  function openRun(run: RunRecord, options: RunOptions & Presence, mayOrder: boolean): OrderRun {
    const { signal, isResumed, isOwnKey } = options;
    let latest: OrderRecord | undefined;
    /** One question for all orders that nobody has answered, and another for all that were taken and bring nothing. */
    const answers: Partial<Record<'sent' | 'accepted', Promise<boolean>>> = {};
    function mayPayAgain(what: keyof typeof answers): Promise<boolean> {
      answers[what] ??= isResumed ? Promise.resolve(false) : collaborators.mayOrderAgain(run.place);
      return answers[what];
    }

    /** The order that there is for a wish, unless it is over. */
    async function standing(
      id: string,
      wish: string,
      askedAt: number,
      { lastsMs }: AnyKind,
    ): Promise<OrderRecord | undefined> {
      // What was ordered with a key alone is also that of whoever has logged in since.
      const record = (await find(id)) ?? (await find(orderId({ place: run.place }, wish)));
      if (!record || record.state === 'noted') return undefined;
      const lifeMs = lastsMs ?? lifeOf(record);
      if (record.state === 'fetched' && now() - record.changedAt > lifeMs) return undefined;
      // Of an earlier run. Whoever has waited for this very order gets what it brought, though. A clock that was ahead has
      // left times that are still to come.
      const isEarlier = record.changedAt < askedAt || record.changedAt > now();
      if (record.state === 'delivered' && isEarlier) return undefined;
      if (record.state !== 'sent') return record;
      if (await mayPayAgain('sent')) return undefined;
      throw markOutcomeUnknown(new Error('上次提交没有收到结果'));
    }

    async function fulfil<Task, Made>(kind: AnyKind, wish: Wish<Task, Made>, id: string, askedAt: number) {
      let record = await standing(id, wish.wish, askedAt, kind);
      // What wasn't turned into files holds links, and those expire: the upstream gives fresh ones.
      const isLink = record?.task !== undefined && !kind.keep && !record.isKept;
      latest = record;
      if (record && 'product' in record && !(isLink && now() - record.changedAt > linkMs))
        return record.product;
      if (!record && wish.known !== undefined) {
        record = newRecord(run, kind, wish.wish);
        await advance(record, { state: 'accepted', task: wish.known });
        latest = record;
      }
      if (record) {
        try {
          return await bring(record, kind, signal);
        } catch (error) {
          // Asked for once more, it has brought nothing, and the upstream names no failure: without a word of the user's
          // the same wish would end here each time.
          const isOpen = !signal.aborted && !hasTaskFailed(error) && statusOf(error) === undefined;
          if (!isOpen || !(await mayPayAgain('accepted'))) throw error;
        }
      }
      if (!mayOrder) throw new NotOrderedHereError();
      if (!isResumed && !isOwnKey) collaborators.requireAccess();
      latest = await place(run, kind, wish, options);
      return bring(latest, kind, signal);
    }

    const askedAt = now();
    function order<Task, Made, Product>(kind: OrderKind<Task, Made, Product>, wish: Wish<Task, Made>) {
      followRun(run);
      const id = orderId(run, wish.wish);
      unawaited.get(id)?.abort();
      const work = hold(id, () => fulfil(kind, wish, id, askedAt));
      return untilAborted(signal, work) as Promise<Product>;
    }

    return {
      accountId: run.accountId,
      order,
      async collect(kind, known) {
        followRun(run);
        const records = (await progress.all())
          .filter(
            record =>
              placeId(record.place) === run.id && record.accountId === run.accountId && isUnderWay(record),
          )
          .sort((a, b) => b.notedAt - a.notedAt);
        // One that nobody has answered is only good for saying so.
        // A document may mean another task than the latest: one of another device, or of an earlier version of its node.
        const key = taskKey(known);
        const open = known === undefined ? records[0] : records.find(({ task }) => taskKey(task) === key);
        if (!open && known === undefined) throw new NotOrderedHereError();
        const send = () => Promise.reject(new NotOrderedHereError());
        return order(kind, { wish: open ? open.wish : `known ${key}`, known, send });
      },
      async keepShown(kind, made) {
        followRun(run);
        // The next order of the same must not be taken for this one.
        const record = newRecord(run, kind, `${latest?.wish} ${crypto.randomUUID()}`);
        await advance(record, { state: 'made', task: latest?.task, made, isShown: true });
        await new Promise<void>(resolve => {
          hold(record.id, () =>
            fetchUnawaited(record.id, end => bring(record, kind, end, { onTried: resolve })),
          )
            .catch(error => log.error(`${kind.name}: 没有取回`, error))
            .finally(resolve);
        });
      },
    };
  }

  return {
    /**
     * From now on orders of these kinds are brought home also when nobody asks for them. Their code loads when there are
     * any. Answers how to withdraw it.
     */
    registerKinds(loaders: Readonly<Record<string, () => Promise<AnyKind>>>): () => void {
      for (const [name, load] of Object.entries(loaders)) kinds.set(name, load);
      return () => {
        for (const name of Object.keys(loaders)) kinds.delete(name);
      };
    },

    /**
     * Runs what pays for a place. When it has ended well, and its place has what was made, the same wishes are new ones.
     * After a failure they find what was ordered.
     */
    async during<Result>(
      askedPlace: OrderPlace,
      options: RunOptions,
      body: (run: OrderRun) => Promise<Result>,
    ): Promise<Result> {
      const place = placeNow(askedPlace);
      const id = placeId(place);
      const held = options.isResumed ? (await runs.loadAll()).find(run => run.id === id) : undefined;
      const accountId = options.isOwnKey ? undefined : collaborators.accountId();
      const run = held ?? { id, place, accountId, startedAt: now() };
      const mayOrder = !options.isResumed || held !== undefined;
      const presence = collaborators.follow(place);
      /** Answers whether the device knows it. A full disk makes no failure of what has gone well. */
      async function end(): Promise<boolean> {
        followRun(run);
        try {
          for (const name of new Set([id, run.id])) await runs.remove(name);
          return true;
        } catch (error) {
          log.error('没有记下这次生成已结束', error);
          return false;
        }
      }
      try {
        const result = await body(openRun(run, { ...options, ...presence }, mayOrder));
        // First: a crash in between may leave a result to be had again, but nothing to be ordered again.
        if (!(await end())) return result;
        for (const record of await progress.all()) {
          const isEnded = placeId(record.place) === run.id && record.state === 'fetched';
          if (isEnded) await advance(record, { state: 'delivered' });
        }
        return result;
      } finally {
        presence.stop();
        onNote(place, undefined);
        await end();
      }
    },

    /** Whether an earlier page has begun something for this place since then, and not ended it. */
    isBegun: async (owner: OrderPlace, since = 0): Promise<boolean> =>
      (await runs.loadAll()).some(({ place, startedAt }) => isOf(place, owner) && startedAt >= since),

    /** The parts of a node for which an earlier page has begun something and not ended it. */
    begunParts: async (owner: OrderPlace): Promise<string[]> =>
      (await runs.loadAll()).flatMap(({ place }) => (isOf(place, owner) && place.part) || []),

    /** What was ordered for a place and hasn't reached it. */
    openOrders: async (owner: OrderPlace): Promise<OrderRecord[]> =>
      (await progress.all()).filter(record => isOf(record.place, owner) && isUnderWay(record)),

    /** The user has read that it is paid for and doesn't want it, or its place is gone for good. */
    async giveUp(isMeant: (place: OrderPlace) => boolean): Promise<void> {
      const given = (await progress.all()).filter(({ place }) => isMeant(place));
      for (const { id } of given) unawaited.get(id)?.abort();
      await progress.remove(given.map(({ id }) => id));
      for (const { id, place } of await runs.loadAll()) if (isMeant(place)) await runs.remove(id);
    },

    /** Nodes have another project now: what was ordered for them follows. A copy gets nothing. */
    async moveNodes(nodeIds: readonly string[], from: string, projectId: string): Promise<void> {
      const isMoved = ({ place }: { place: OrderPlace }) =>
        place.projectId === from && nodeIds.includes(place.id);
      for (const record of (await progress.all()).filter(isMoved)) {
        await progress.put(atPlace(record, { ...record.place, projectId }));
        await progress.remove([record.id]);
      }
      for (const run of (await runs.loadAll()).filter(isMoved)) {
        const place = { ...run.place, projectId };
        await runs.put({ ...run, place, id: placeId(place) });
        await runs.remove(run.id);
      }
    },

    /** Brings home what nobody waits for: links expire, whether their project is open or not. */
    async collectLeft(
      signal: AbortSignal,
      isMeant: (record: OrderRecord) => unknown = () => true,
    ): Promise<void> {
      async function look(id: string, asked: AbortSignal) {
        const record = await find(id);
        if (!record || signal.aborted) return;
        const ageMs = now() - record.changedAt;
        const isOver = record.state === 'noted' || (record.state === 'delivered' && ageMs > deliveredMs);
        if (isOver || ageMs > lifeOf(record)) return forget(record);
        const load = kinds.get(record.kind);
        const isOpen = record.state === 'accepted' || record.state === 'made';
        // A link can be followed whoever is logged in.
        if (!load || !isOpen || !(record.isShown || hasAccess(record.accountId))) return;
        const pausing = AbortSignal.any([signal, asked]);
        await bring(record, await load(), signal, { pausing }).catch(error =>
          log.warn('还没有取回，稍后再试', error),
        );
        // Nobody waits any more, however it has ended.
        onNote(record.place, undefined);
      }
      const left = (await progress.all()).filter(isMeant);
      await Promise.all(
        left.map(({ id }) => unlessHeld(id, () => fetchUnawaited(id, asked => look(id, asked)))),
      );
    },
  };
}

export type Book = ReturnType<typeof createBook>;
