import type { IdMap } from '@/canvas/model/copies/remapReferences';
import { wait } from '@/common/async';
import { createLog } from '@/common/log';
import { createFetching, type FetchingCollaborators } from './fetching';
import { createLedger, isUnderWay, type LedgerCollaborators, lifeOf } from './ledger';
import { isOf, placeId, stemOf } from './places';
import type { Presence } from './presence';
import type { AnyKind, OrderPlace, OrderRecord, RunRecord } from './records';
import { createRuns, type OrderRun, type RunCollaborators, type RunOptions } from './run';

const log = createLog('orders');

/** For whoever has waited for the same order in another window. */
const deliveredMs = 60_000;

export interface BookCollaborators extends LedgerCollaborators, FetchingCollaborators, RunCollaborators {
  /** Does the job only if the name is free now. */
  unlessHeld(name: string, job: () => Promise<void>): Promise<void>;
  follow(place: OrderPlace): Presence;
  /** Tells all windows that a run is at work, until it is let go or its window ends. */
  holdRun(id: string): () => void;
}

/** The one place that knows what the user pays for: what was ordered, for whom, by which account, and what came of it. */
export function createBook(collaborators: BookCollaborators) {
  const { progress, runs, hold, unlessHeld, hasAccess, placeNow, onNote, now } = collaborators;
  const ledger = createLedger(collaborators);
  const { find, ordersAt, atPlace, followRun, advance, forget } = ledger;
  const fetching = createFetching(ledger, collaborators);
  const { bring, fetchUnawaited, endPauses } = fetching;
  const openRun = createRuns(ledger, fetching, collaborators);
  const kinds = new Map<string, () => Promise<AnyKind>>();

  /** The runs that have ordered something and not ended, the latest last. */
  const runsAt = async (place: OrderPlace): Promise<RunRecord[]> =>
    (await runs.loadAll())
      .filter(run => placeId(run.place) === placeId(place))
      .sort((a, b) => a.startedAt - b.startedAt);

  /**
   * The runs of a place that were killed or have failed: the next one takes over what they had. What is in no project, each
   * account has for itself.
   */
  async function endedRuns({ place, accountId: own }: RunRecord): Promise<Set<string>> {
    const isTaken = ({ accountId = own }: Pick<RunRecord, 'accountId'>) =>
      place.projectId !== undefined || accountId === own;
    const ids = [
      ...(await runsAt(place)).filter(isTaken).map(({ id }) => id),
      ...(await ordersAt(place)).filter(isTaken).flatMap(({ runs = [] }) => runs),
    ];
    const ended = new Set(ids);
    for (const id of ended) if (await collaborators.isAtWork(id)) ended.delete(id);
    return ended;
  }

  const isDelivered = ({ state, changedAt }: OrderRecord) =>
    state === 'delivered' && now() - changedAt > deliveredMs;

  /** Each may hold a whole picture. What this page doesn't live to forget, the next look does. */
  async function forgetDelivered(ids: readonly string[]) {
    await wait(deliveredMs + 1000);
    for (const id of ids)
      await unlessHeld(id, async () => {
        const record = await find(id);
        if (record && isDelivered(record)) await forget(record);
      });
  }

  /** Makes files of the results that a killed run knew by a link, before the link expires. Until then the link stays. */
  async function keepLeft(record: OrderRecord, { keep }: AnyKind) {
    const { runs = [], place, task, changedAt } = record;
    if (!keep || (await Promise.all(runs.map(collaborators.isAtWork))).includes(true)) return;
    const product = await keep(record.product, place, task);
    await advance(record, { product, isKept: true, changedAt });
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
      const accountId = options.isOwnKey ? undefined : collaborators.accountId();
      const begun = options.isResumed ? await runsAt(place) : [];
      // A node says what was wanted last, whoever has begun that.
      const own =
        place.projectId === undefined &&
        begun.findLast(({ accountId: payer = accountId }) => payer === accountId);
      const held = own || begun.at(-1);
      const run: RunRecord = { place, accountId, startedAt: now(), ...held, id: crypto.randomUUID() };
      const mayOrder = !options.isResumed || held !== undefined;
      const presence = collaborators.follow(place);
      const letGo = collaborators.holdRun(run.id);
      const ending = endedRuns(run).then(
        ended => ended.add(run.id),
        () => new Set([run.id]),
      );
      /** Answers whether the device knows it. A full disk makes no failure of what has gone well. */
      async function end(): Promise<boolean> {
        try {
          for (const id of await ending) await runs.remove(id);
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
        followRun(run);
        const ended = await ending;
        const isGiven = ({ accountId = run.accountId, state, runs = [run.id] }: OrderRecord) =>
          accountId === run.accountId && state === 'fetched' && runs.some(id => ended.has(id));
        const given = (await ordersAt(run.place)).filter(isGiven).map(({ id }) => id);
        for (const id of given)
          await hold(id, async () => {
            const record = await find(id);
            if (!record || !isGiven(record)) return;
            const runs = record.runs?.filter(id => !ended.has(id)) ?? [];
            const { changedAt } = record;
            await advance(record, runs.length > 0 ? { runs, changedAt } : { runs, state: 'delivered' });
          });
        void forgetDelivered(given);
        return result;
      } finally {
        presence.stop();
        onNote(place, undefined);
        await end();
        letGo();
      }
    },

    /** Whether an earlier page has begun something for this place, and not ended it. */
    isBegun: async (owner: OrderPlace, isMeant = (_: RunRecord) => true): Promise<boolean> =>
      (await runs.loadAll()).some(run => isOf(run.place, owner) && isMeant(run)),

    /** The parts of a node for which an earlier page has begun something and not ended it. */
    begunParts: async (owner: OrderPlace): Promise<string[]> =>
      (await runs.loadAll()).flatMap(({ place }) => (isOf(place, owner) && place.part) || []),

    /** The orders for a place whose results haven't reached it. */
    openOrders: async (owner: OrderPlace): Promise<OrderRecord[]> =>
      (await progress.all(stemOf(owner))).filter(record => isOf(record.place, owner) && isUnderWay(record)),

    /** How many results their places show by a link alone: the files are still to come. */
    countShown: async (): Promise<number> => (await progress.all()).filter(({ isShown }) => isShown).length,

    /** The user has read that it is paid for and doesn't want it, or its place is gone for good. */
    async giveUp(isMeant: (place: OrderPlace) => boolean): Promise<void> {
      const given = (await progress.all()).filter(({ place }) => isMeant(place));
      for (const { id } of given) {
        endPauses(id);
        collaborators.inTheAir.delete(id);
      }
      await progress.remove(given.map(({ id }) => id));
      for (const { id, place } of await runs.loadAll()) if (isMeant(place)) await runs.remove(id);
    },

    /** Nodes have another project now, under these ids: what was ordered for them follows. A copy gets nothing. */
    async moveNodes(ids: IdMap, from: string, projectId: string): Promise<void> {
      function newPlace(place: OrderPlace): OrderPlace | undefined {
        const id = place.projectId === from ? ids.get(place.id) : undefined;
        return id === undefined ? undefined : { ...place, projectId, id };
      }
      for (const record of await progress.all()) {
        const place = newPlace(record.place);
        if (!place) continue;
        const moved = atPlace(record, place);
        // The order's run may have gone on at the new place already.
        const there = await find(moved.id);
        if (!there || there.changedAt < record.changedAt) await progress.put(moved);
        await progress.remove([record.id]);
      }
      for (const run of await runs.loadAll()) {
        const place = newPlace(run.place);
        if (!place) continue;
        await runs.put({ ...run, place });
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
        if (record.state === 'noted' || isDelivered(record) || ageMs > lifeOf(record)) return forget(record);
        const load = kinds.get(record.kind);
        const isLater = (error: unknown) => log.warn('还没有取回，稍后再试', error);
        if (record.state === 'fetched') return load && keepLeft(record, await load()).catch(isLater);
        const isOpen = record.state === 'accepted' || record.state === 'made';
        // A link can be followed whoever is logged in.
        if (!load || !isOpen || !(record.isShown || hasAccess(record.accountId))) return;
        const pausing = AbortSignal.any([signal, asked]);
        await bring(record, await load(), signal, { pausing }).catch(isLater);
        // Nobody waits any more, however the order has ended.
        onNote(record.place, undefined);
      }
      const rests = (record: OrderRecord) =>
        record.state === 'fetched' && record.isKept && now() - record.changedAt <= lifeOf(record);
      const left = (await progress.all()).filter(record => isMeant(record) && !rests(record));
      await Promise.all(
        left.map(({ id }) => unlessHeld(id, () => fetchUnawaited(id, asked => look(id, asked)))),
      );
    },
  };
}

export type Book = ReturnType<typeof createBook>;
