import { createLog } from '@/common/log';
import type { StoreResult, SyncAdapter, SyncReport } from '../records';
import { createLedger } from './ledger';
import type { EngineOptions } from './options';

const log = createLog('cloudSync');

const firstBackOffMs = 2000;
const longestBackOffMs = 300_000;
const rateLimitMs = 10_000;

export const codeOf = ({ code, status }: StoreResult): string => code || `HTTP_${status}`;

/** How the failure rules set work going again. */
interface Triggers {
  kick(): void;
  pullAgain(): void;
}

export type SyncContext = ReturnType<typeof createSyncContext>;

/** Pushes, pulls and repairs share this: the clock, the books, and what to do when a request fails. */
export function createSyncContext(options: EngineOptions, { kick, pullAgain }: Triggers) {
  const { now, sleep, report, recoverIdentity } = options;
  const state = {
    isStopped: true,
    /** Nothing is sent until the login is renewed. */
    isAuthBlocked: false,
    backOffMs: 0,
    serverOffset: 0,
    /** The store that is worked on, for reports. */
    store: '',
  };
  const sleepers = new Set<() => void>();
  let lastRequestAt = 0;

  /** The lock is held meanwhile, so whoever needs it sooner wakes the sleeper. */
  function rest(ms: number): Promise<void> {
    if (state.isStopped) return Promise.resolve();
    return new Promise(resolve => {
      const wake = () => {
        sleepers.delete(wake);
        resolve();
      };
      sleepers.add(wake);
      void sleep(ms).then(wake);
    });
  }

  function nextBackOff(): number {
    state.backOffMs = Math.min(state.backOffMs * 2 || firstBackOffMs, longestBackOffMs);
    return state.backOffMs;
  }

  async function handleFailure(result: StoreResult, store: string, kind: 'push' | 'pull', retry = true) {
    const code = codeOf(result);
    const tell = () => report?.({ store, kind, code });
    if (result.status === 401) {
      const canRecover = code === 'INTROSPECT_REJECTED' && retry && recoverIdentity;
      if (canRecover && (await recoverIdentity(lastRequestAt))) return kind === 'push' ? kick() : pullAgain();
      if (canRecover || code.startsWith('SESSION_') || code === 'NO_IDENTITY') {
        state.isAuthBlocked = true;
        return tell();
      }
    }
    if (result.status !== 429) tell();
    if (!retry) return;
    if (result.status === 429) await rest(result.retryAfterMs ?? rateLimitMs);
    else if (kind === 'push') await rest(nextBackOff());
    if (kind === 'push') kick();
  }

  return {
    ...options,
    state,
    ledger: createLedger(options.db),
    kick,
    nextBackOff,
    handleFailure,
    serverNow: () => now() + state.serverOffset,
    /** Asked after every wait: the account may have changed. */
    worksFor: (owner: string) => !state.isStopped && options.owner() === owner,

    async request<Data>(send: () => Promise<StoreResult<Data>>): Promise<StoreResult<Data>> {
      lastRequestAt = now();
      const result = await send();
      if (result.serverTimeMs !== undefined) state.serverOffset = result.serverTimeMs - now();
      return result;
    },
    announce(adapter: SyncAdapter) {
      adapter.notifyChanged();
      options.onApplied?.(adapter.store);
    },
    reportException(kind: SyncReport['kind'], error: unknown) {
      log.warn('同步出错', kind, state.store, error);
      report?.({ store: state.store, kind, code: 'EXCEPTION' });
    },
    wake() {
      for (const wake of [...sleepers]) wake();
    },
  };
}
