import { untilAborted } from '@/common/async';
import { createLog } from '@/common/log';
import { hasTaskFailed, TaskFailedError } from '@/models/tasks/taskFailedError';
import { isEndpointMissing } from '@/models/tasks/taskQuery';
import { unmarkOutcome } from '@/models/transport/deliveryOutcome';
import { isTransientFailure } from '@/models/transport/retry';
import { lacksSession } from '@/platform/apiFetch';
import { RefusedMediaError } from '@/storage/media/assetBytes';
import type { Ledger } from './ledger';
import type { AnyKind, GatewayAccess, OrderNote, OrderPlace, OrderRecord } from './records';

const log = createLog('orders');

/** Waits between two questions that brought nothing. The last one is for as long as it takes. */
const pausesMs = [1000, 2000, 4000, 8000, 15_000, 30_000];
/** One 404 proves nothing: a task or a link that the upstream doesn't know may be there again. */
const missingMs = 60 * 60_000;
/** A poll that has gone on for so long gets answers again: without any, it fails within a minute. */
const answeredMs = 90_000;

/** Whoever stores a medium may have put words of his own around it. */
const isDeadLink = (error: unknown): boolean =>
  error instanceof RefusedMediaError
    ? [200, 403, 404, 410].includes(error.status)
    : error instanceof Error && isDeadLink(error.cause);

export interface FetchingCollaborators {
  /** Whether this account can be asked for now; without an account it is a key of the user's own. */
  hasAccess(accountId: string | undefined): boolean;
  /** With what it pays, as soon as it is logged in and has its key. */
  accessOf(accountId: string | undefined, signal: AbortSignal): Promise<GatewayAccess>;
  /** Answers when the collections of this device are the account's, which may take a while longer than its login. */
  whenHolding?(accountId: string, signal: AbortSignal): Promise<void>;
  /** Hears what the orders of a place wait for. */
  onNote(place: OrderPlace, note: OrderNote | undefined, accountId?: string): void;
  wait(ms: number, signal: AbortSignal): Promise<void>;
  /** Windows tell each other on it which orders somebody asks for: each may be fetching them for nobody. */
  asked?: Pick<BroadcastChannel, 'postMessage' | 'addEventListener'>;
}

/** How what was ordered comes home. */
export function createFetching(
  { advance, forget }: Pick<Ledger, 'advance' | 'forget'>,
  { hasAccess, accessOf, whenHolding, onNote, wait, asked }: FetchingCollaborators,
) {
  /** The results that this page fetches though nobody waits for them, by the order's id. */
  const unawaited = new Map<string, AbortController>();
  const endPausesHere = (id: string) => unawaited.get(id)?.abort();
  asked?.addEventListener('message', ({ data }) => endPausesHere(data));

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

  /** Throws what asking again can't mend. Only the upstream's own word ends an order that it has accepted. */
  async function judge(record: OrderRecord, cause: unknown, missedMs = 0): Promise<void> {
    const error = unmarkOutcome(cause);
    const isMissing = isEndpointMissing(error) || isDeadLink(error);
    const isGone = isMissing && missedMs > missingMs;
    if (isGone || hasTaskFailed(error)) await forget(record);
    if (isGone) throw new TaskFailedError('服务端已经没有这个结果，无法取回', { cause });
    // Whatever keeps a medium from being stored may pass, and whoever has logged out comes back.
    const mayPass =
      record.made !== undefined || isMissing || lacksSession(error) || isTransientFailure(error);
    if (hasTaskFailed(error) || !mayPass) throw error;
  }

  /** Asks for what was accepted, as long as it takes. A link, say, is an answer itself, and needs no account. */
  async function ask(record: OrderRecord, { collect }: AnyKind, signal: AbortSignal, expired: unknown) {
    if (!collect) return record.task;
    const access = await accessFor(record, signal);
    const answered = setTimeout(() => onNote(record.place, undefined), answeredMs);
    return untilAborted(signal, collect(record.task, access, expired)).finally(() => clearTimeout(answered));
  }

  /** Brings home what was accepted: through outages, full disks and links that have expired. */
  async function bring(
    record: OrderRecord,
    kind: AnyKind,
    signal: AbortSignal,
    { onTried = () => {}, pausing = signal }: { onTried?(): void; pausing?: AbortSignal } = {},
  ): Promise<unknown> {
    let expired: unknown;
    /** How long the result has been missing, pause by pause: a computer that sleeps between two questions has asked only twice. */
    let missedMs = 0;
    for (let attempt = 0; ; attempt++) {
      signal.throwIfAborted();
      try {
        if (record.made === undefined) {
          const made = await ask(record, kind, signal, expired);
          await advance(record, { state: 'made', made });
        }
        if (kind.isForAccount) {
          await accessFor(record, signal);
          if (record.accountId) await whenHolding?.(record.accountId, signal);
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
   * Fetches a result for which nobody waits. The pauses end when the order is given up, or when somebody asks for it: he
   * fetches it himself, and may need no file. A try that is under way is left alone, since its file would be there twice.
   */
  async function fetchUnawaited(id: string, work: (pausing: AbortSignal) => Promise<unknown>) {
    const controller = new AbortController();
    unawaited.set(id, controller);
    await work(controller.signal).finally(() => unawaited.delete(id));
  }

  function endPauses(id: string) {
    endPausesHere(id);
    asked?.postMessage(id);
  }

  return { accessFor, judge, bring, fetchUnawaited, endPauses };
}

export type Fetching = ReturnType<typeof createFetching>;
