import { untilAborted } from '@/common/async';
import { canonicalJson } from '@/common/canonicalJson';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { hasTaskFailed } from '@/models/tasks/taskFailedError';
import { classifyDeliveryOutcome, markOutcomeUnknown } from '@/models/transport/deliveryOutcome';
import { statusOf } from '@/models/transport/errors';
import type { PaidOrder } from '@/models/transport/paidOrder';
import type { Persistence } from '@/storage/collections/databases';
import type { Fetching } from './fetching';
import { isUnderWay, type Ledger, lifeOf } from './ledger';
import { orderId } from './places';
import type { Presence } from './presence';
import type { AnyKind, OrderKind, OrderPayment, OrderPlace, OrderRecord, RunRecord } from './records';

const log = createLog('orders');

/** Links are good for at least as long. */
const linkMs = 60 * 60_000;

export interface RunOptions {
  /** Ends the waiting. Without it, nobody does. */
  signal?: AbortSignal;
  /** The studio goes on with what an earlier page had begun: no hand has asked for it. */
  isResumed?: boolean;
  /** The run is paid with a key of the user's own, for a service that no account has to do with. */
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
  /** The task that a document knows from an earlier version or another device. It is collected, never ordered. */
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
  /** Answers what is under way for the place, or else the task that a document knows. Orders nothing. */
  collect<Task, Made, Product = Made>(kind: OrderKind<Task, Made, Product>, known?: Task): Promise<Product>;
  /**
   * For a place that shows the latest result by a link: the kind makes a file of it. Answers after the first try: the rest
   * goes on by itself, also when the run or the page has ended, and holds up no other order.
   */
  keepShown<Task, Made>(kind: OrderKind<Task, Made, void>, made: Made): Promise<void>;
}

/** What tells a task from others, however much a document has kept of it. */
const taskKey = (task: unknown) => canonicalJson((isRecord(task) && task.taskId) || task);

/** Thrown where something would have to be ordered that neither a hand nor this device's book stands behind. */
export class NotOrderedHereError extends Error {
  override name = 'NotOrderedHereError';
  override message = '上次生成没有完成，请重新生成。';
}

export interface RunCollaborators {
  runs: Persistence<RunRecord>;
  /** Does the job while no other one, in any window, holds the name. */
  hold<Result>(name: string, job: () => Promise<Result>): Promise<Result>;
  /** Fails, and offers the login, where there is no key to pay with. */
  requireAccess(): void;
  /** The user reads that an earlier order, of which nobody knows more, may have been charged. */
  mayOrderAgain(place: OrderPlace): Promise<boolean>;
  isAtWork(id: string): Promise<boolean>;
  /** The account that is logged in. Who has only a key needs none. */
  accountId(): string | undefined;
  inTheAir: Set<string>;
  now(): number;
}

/** Makes the function that opens a run: what it orders is noted, sent, and brought home. */
export function createRuns(
  { ordersAt, find, followRun, newRecord, note, advance, forget }: Ledger,
  { accessFor, judge, bring, fetchUnawaited, endPauses }: Fetching,
  { runs, hold, requireAccess, mayOrderAgain, isAtWork, accountId, inTheAir, now }: RunCollaborators,
) {
  async function place<Task, Made>(
    run: RunRecord,
    kind: AnyKind,
    { wish, send }: Wish<Task, Made>,
    { whenPresent, whenSaved, signal }: Omit<Presence, 'stop'> & { signal: AbortSignal },
  ): Promise<OrderRecord> {
    await whenPresent(signal);
    const saving = whenSaved();
    // From its first order on it may go on after a crash.
    await runs.put(run);
    const access = await accessFor(run, signal);
    const record = newRecord(run, kind.name, wish);
    await note(record, 'noted');
    let hasLeft = false;
    const order = {
      async leaves() {
        await saving;
        // The node may have been deleted meanwhile, or while its references were uploaded.
        await whenPresent(signal);
        signal.throwIfAborted();
        hasLeft = true;
        // The task of a model that has refused or failed is forgotten: another model takes over.
        if (record.state !== 'sent') await note(Object.assign(record, { task: undefined }), 'sent');
        inTheAir.add(record.id);
      },
    } as PaidOrder;
    function accepted(task: Task) {
      // A crash in between would have been taken for an order that was never sent.
      if (!hasLeft) log.error(`${kind.name}: 没有先记下就发出了订单`);
      return advance(record, { state: 'accepted', task });
    }
    try {
      const made = await send({ ...access, accountId: run.accountId, order, accepted });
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
      // An answered order is in the air until it is stored.
      if (record.state === 'sent') inTheAir.delete(record.id);
    }
    return record;
  }

  function openRun(run: RunRecord, options: RunOptions & Presence, mayOrder: boolean): OrderRun {
    const { signal = new AbortController().signal, isResumed, isOwnKey } = options;
    let latest: OrderRecord | undefined;
    /** One question for all orders that nobody has answered, and another for all that were taken and bring nothing. */
    const answers: Partial<Record<'sent' | 'accepted', Promise<boolean>>> = {};
    function mayPayAgain(what: keyof typeof answers): Promise<boolean> {
      answers[what] ??= isResumed ? Promise.resolve(false) : mayOrderAgain(run.place);
      return answers[what];
    }

    /** The order that there is for a wish, unless it is over. */
    async function standing(
      wish: string,
      askedAt: number,
      { lastsMs }: AnyKind,
    ): Promise<OrderRecord | undefined> {
      // The node may have been moved while another run has held the same order.
      followRun(run);
      // An order that was paid with a key alone also belongs to whoever has logged in since.
      const record = (await find(orderId(run, wish))) ?? (await find(orderId({ place: run.place }, wish)));
      if (!record || record.state === 'noted') return undefined;
      const lifeMs = lastsMs ?? lifeOf(record);
      if (record.state === 'fetched' && now() - record.changedAt > lifeMs) return undefined;
      // An earlier run's result isn't taken again, but whoever has waited for this very order gets it. A clock that was ahead has
      // left times that are still to come.
      const isEarlier = record.changedAt < askedAt || record.changedAt > now();
      if (record.state === 'delivered' && isEarlier) return undefined;
      if (record.state !== 'sent') return record;
      await askAboutSent();
      return undefined;
    }

    async function askAboutSent() {
      if (!(await mayPayAgain('sent'))) throw markOutcomeUnknown(new Error('上次提交没有收到结果'));
    }

    /** An ended run may have ordered the same in other words, and got no answer: the user is asked before it is forgotten. */
    async function settleOthers(wish: string, { name }: AnyKind) {
      for (const record of await ordersAt(run.place)) {
        const { id, state, kind, accountId = run.accountId, runs = [] } = record;
        if (id === orderId(run, wish) || state !== 'sent' || kind !== name || accountId !== run.accountId)
          continue;
        if ((await Promise.all(runs.map(isAtWork))).includes(true)) continue;
        await askAboutSent();
        await forget(record);
      }
    }

    async function fulfil<Task, Made>(kind: AnyKind, wish: Wish<Task, Made>, askedAt: number) {
      let record = await standing(wish.wish, askedAt, kind);
      // Results that weren't turned into files are links, and links expire: the upstream gives fresh ones.
      const isLink = record?.task !== undefined && !kind.keep && !record.isKept;
      latest = record;
      // Before it is fetched: if that fails, it is still for this run's next try.
      if (record && !record.runs?.includes(run.id)) {
        const { runs = [], changedAt } = record;
        const state = record.state === 'delivered' ? 'fetched' : record.state;
        await advance(record, { state, runs: [...runs, run.id], changedAt });
      }
      if (record && 'product' in record && !(isLink && now() - record.changedAt > linkMs)) return record;
      if (!record && wish.known !== undefined) {
        record = newRecord(run, kind.name, wish.wish);
        await advance(record, { state: 'accepted', task: wish.known });
        latest = record;
      }
      if (record) {
        try {
          await bring(record, kind, signal);
          return record;
        } catch (error) {
          // Asked for once more, it has brought nothing, and the upstream names no failure: without a word of the user's
          // the same wish would end here each time.
          const isOpen = !signal.aborted && !hasTaskFailed(error) && statusOf(error) === undefined;
          if (!isOpen || !(await mayPayAgain('accepted'))) throw error;
        }
      }
      if (!mayOrder) throw new NotOrderedHereError();
      if (!isResumed && !isOwnKey) requireAccess();
      if (kind.isOnePerPlace) await settleOthers(wish.wish, kind);
      record = await place(run, kind, wish, { ...options, signal });
      latest = record;
      await bring(record, kind, signal);
      return record;
    }

    const askedAt = now();
    function order<Task, Made, Product>(kind: OrderKind<Task, Made, Product>, wish: Wish<Task, Made>) {
      followRun(run);
      const id = orderId(run, wish.wish);
      endPauses(id);
      const work = hold(id, () => fulfil(kind, wish, askedAt));
      return untilAborted(
        signal,
        work.then(({ product }) => product as Product),
      );
    }

    return {
      accountId: run.accountId,
      order,
      async collect(kind, known) {
        followRun(run);
        const key = taskKey(known);
        // A document may mean another task than the latest: one of another device, or of an earlier version of its node.
        const isMeant = ({ task, accountId }: OrderRecord) =>
          known === undefined ? accountId === run.accountId : taskKey(task) === key;
        // An order that nobody has answered is only good for saying so.
        const [open] = (await ordersAt(run.place))
          .filter(record => isUnderWay(record) && isMeant(record))
          .sort((a, b) => b.notedAt - a.notedAt);
        if (!open && known === undefined) throw new NotOrderedHereError();
        // Another account may have begun a run here since.
        if (open) run.accountId = open.accountId;
        else if (!isOwnKey) run.accountId = accountId();
        const send = () => Promise.reject(new NotOrderedHereError());
        return order(kind, { wish: open ? open.wish : `known ${key}`, known, send });
      },
      async keepShown(kind, made) {
        followRun(run);
        // The next order of the same must not be taken for this one.
        const record = newRecord(run, kind.name, `${latest?.wish} ${crypto.randomUUID()}`);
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

  return openRun;
}
