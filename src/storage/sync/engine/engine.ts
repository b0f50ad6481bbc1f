import { createLog } from '@/common/log';
import type { CloudSyncEngine } from '../../cloudSync';
import { holdOffPulls } from '../../editLock';
import { type SyncReport, syncLockName } from '../records';
import { createSyncContext } from './context';
import { type CloudSyncOptions, withDefaults } from './options';
import { pushAll } from './push';
import { createRepairs } from './repair';

const log = createLog('cloudSync');

export interface RecordSyncEngine extends CloudSyncEngine {
  /** Answers when the engine has caught up with the cloud, or has failed to. */
  start(): Promise<void>;
  pullNow(): Promise<void>;
  fullMerge(): Promise<void>;
  reconcile(): Promise<void>;
  /** How far the cloud's clock is ahead of this device's. */
  serverOffset(): number;
  /** The login was renewed. */
  resumeAuth(): void;
}

/**
 * Keeps an account's small collections in step with its cloud. Local changes wait in an outbox, others' are pulled from
 * a cursor, and of two changes to one record the later wins.
 */
export function createCloudSync(given: CloudSyncOptions): RecordSyncEngine {
  const options = withDefaults(given);
  const { db, adapters, autoRetry } = options;
  const sync = createSyncContext(options, { kick, pullAgain: () => void pullNow() });
  const { state, ledger } = sync;
  let pushTimer: ReturnType<typeof setTimeout> | undefined;
  let unwatch: (() => void) | undefined;

  /** Answers false when the task threw. */
  async function locked(kind: SyncReport['kind'], task: (owner: string) => Promise<void>): Promise<boolean> {
    const owner = options.owner();
    if (!owner || state.isStopped) return true;
    try {
      await options.lock(syncLockName(owner), async () => {
        if (sync.worksFor(owner)) await task(owner);
      });
      return true;
    } catch (error) {
      sync.reportException(kind, error);
      return false;
    }
  }

  const repair = async (kind: SyncReport['kind'], run: keyof ReturnType<typeof createRepairs>) =>
    void (await locked(kind, owner => createRepairs(sync, owner)[run]()));
  const pullNow = () => repair('pull', 'pullAll');

  async function push(retry = true) {
    const hasRun = await locked('push', owner => pushAll(sync, owner, retry));
    if (!hasRun) pushAfter(sync.nextBackOff());
  }

  function pushAfter(ms: number) {
    if (!autoRetry || state.isStopped) return;
    clearTimeout(pushTimer);
    pushTimer = setTimeout(push, ms);
  }

  function kick() {
    pushAfter(0);
  }

  /** Pulls regularly, and when the user or the network comes back. Answers how to stop. */
  function watch(): () => void {
    const listeners = new AbortController();
    const interval = setInterval(pullNow, options.pullIntervalMs);
    const onOnline = () => {
      sync.wake();
      void pullNow();
      kick();
    };
    const onVisibility = () => void (document.visibilityState === 'visible' && pullNow());
    window.addEventListener('online', onOnline, { signal: listeners.signal });
    document.addEventListener('visibilitychange', onVisibility, { signal: listeners.signal });
    return () => {
      clearInterval(interval);
      listeners.abort();
    };
  }

  return {
    pullNow,
    fullMerge: () => repair('reconcile', 'fullMerge'),
    reconcile: () => repair('reconcile', 'reconcile'),
    failedReason: ledger.failedReason,
    serverOffset: () => state.serverOffset,

    async start() {
      const owner = options.owner();
      if (!owner) return;
      Object.assign(state, { isStopped: false, isAuthBlocked: false, backOffMs: 0 });
      await db.pruneOwners(owner);
      const stores = adapters.map(({ store }) => store);
      await ledger.loadFailures(owner, stores);
      await repair('reconcile', 'catchUp');
      if (state.isStopped) return;
      unwatch ??= watch();
      kick();
    },

    /** Answers when the changes that were marked until now are in the outbox. */
    async stop() {
      state.isStopped = true;
      sync.wake();
      clearTimeout(pushTimer);
      unwatch?.();
      unwatch = undefined;
      await ledger.whenWritten();
    },

    markDirty(store, localId, op) {
      const owner = options.owner();
      const adapter = adapters.find(candidate => candidate.store === store);
      if (state.isStopped || !owner || !adapter) return;
      const time = sync.serverNow();
      const noted = ledger
        .write(async () => {
          const id = (await adapter.cloudIdOf?.(localId)) ?? localId;
          const body = op === 'put' ? await adapter.snapshot(localId) : null;
          if (op === 'put' && !body) return;
          await ledger.queue({ owner, store, id }, body, time);
          pushAfter(options.pushDebounceMs);
        })
        .catch(error => log.warn('markDirty 落盘失败', error));
      void holdOffPulls(() => noted);
    },

    async flush({ retry } = {}) {
      await ledger.whenWritten();
      sync.wake();
      await push(retry);
    },

    async pendingCount() {
      const owner = options.owner();
      return owner ? db.pendingCount(owner) : 0;
    },

    resumeAuth() {
      if (!state.isAuthBlocked || state.isStopped) return;
      state.isAuthBlocked = false;
      kick();
    },
  };
}
