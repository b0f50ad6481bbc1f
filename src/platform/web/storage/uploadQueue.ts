/*
 * Works through the stored upload rows in a timed loop: each step drains a few rows under a lock
 * shared by the tabs, then sets the timer for the next. A row is sent, or its failure is noted as
 * final or for a later try. Kicks shorten the wait, and pauses keep new drains from starting. Rows
 * of an account other than the storage session's stay untouched.
 */
import { createLog } from '@/common/log';
import { storagePrefixOf } from '@/common/storageCredential';
import { classifyUploadFailure, quotaRetryMs, uploadLockName } from '../../cloudMedia/uploadFailure';
import type { WebMediaStore } from '../media/mediaStore';
import { type Medium, mediumOf, rowPrefixes, type WebUploadRow } from '../media/rows';
import type { HttpFailure } from '../requests/backEnd';
import type { CosClient } from './cosClient';
import type { prepareMedium, reportMedium } from './storageApi';

const log = createLog('uploadQueue');

const busyPauseMs = 200;
const idlePauseMs = 5000;

export interface UploadQueueOptions {
  store: WebMediaStore;
  cos: Pick<CosClient, 'prefix' | 'putObject'>;
  prepare: typeof prepareMedium;
  report: typeof reportMedium;
  now(): number;
  owner(): string | undefined;
  concurrency?: number;
  pauseMaxMs?: number;
  onTerminalFailures?(hashes: string[]): void;
  /** Called once in the queue's life. */
  onQuotaExceeded?(): void;
}

export type UploadQueue = ReturnType<typeof createUploadQueue>;

type Outcome = 'handled' | 'given-up' | 'left';

/** Moves the media that this browser has saved into their account's cloud, in the background. */
export function createUploadQueue(options: UploadQueueOptions) {
  const { store, cos, prepare, report, now, owner, concurrency = 2, pauseMaxMs = 60_000 } = options;
  let isRunning = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  // A count, not a flag, since several tasks may pause the queue at once.
  let pauses = 0;
  let draining: Promise<number> | undefined;
  let isStepping = false;
  // A kick that came during a step; it makes the next step follow without a pause.
  let isKicked = false;
  let hasWarnedOfQuota = false;

  // The order matters: the bytes are in place before the report, and the row is settled last, so a
  // failure on the way leaves it for another try. Errors pass to the caller.
  async function send(row: WebUploadRow, blob: Blob): Promise<Outcome> {
    // Another tab may have signed in as somebody else: the upload waits for its own account.
    if (!row.owner || (await cos.prefix()) !== storagePrefixOf(row.owner)) return 'left';
    const { registered, key, ext } = await prepare(row);
    if (!registered) await cos.putObject(key, blob, row.mime);
    else if (ext !== row.ext) await store.kvSet(rowPrefixes.extension + row.hash, ext);
    // Reports the extension that `prepare` answered, which may differ from the row's.
    await report({ ...row, ext });
    await store.kvDelete(rowPrefixes.uploadFailure + row.hash);
    await store.markUploaded(row);
    return 'handled';
  }

  // A terminal failure keeps its reason in the store and settles the row, so it isn't tried again.
  // The others go to `markFailed`, with a fixed delay only when the quota is full.
  async function noteFailure(row: WebUploadRow, error: HttpFailure): Promise<Outcome> {
    const { hash } = row;
    const failure = classifyUploadFailure(error);
    if (failure.kind === 'terminal') {
      log.warn('放弃', hash, failure.reason);
      await store.kvSet(rowPrefixes.uploadFailure + hash, failure.reason);
      await store.markUploaded(row);
      return 'given-up';
    }
    if (failure.kind === 'quota') {
      log.warn('云端配额已满，1 小时后重试', hash);
      if (!hasWarnedOfQuota) options.onQuotaExceeded?.();
      hasWarnedOfQuota = true;
      await store.markFailed(hash, now(), quotaRetryMs);
    } else {
      log.warn('上传失败，退避重试', hash, error);
      await store.markFailed(hash, now());
    }
    return 'handled';
  }

  async function upload(row: WebUploadRow): Promise<Outcome> {
    const cached = await store.getBlob(row.hash);
    // A failed send is noted here, so it doesn't reject the whole round in `drain`. A failing
    // `getBlob` still does.
    if (cached) return send(row, cached.blob).catch(error => noteFailure(row, error));
    // Without its bytes the row can never be sent, so it is settled without a request.
    await store.markUploaded(row);
    return 'handled';
  }

  async function drain(): Promise<number> {
    const who = owner();
    // Checked once, before the lock: a pause doesn't stop a round that has already begun.
    if (pauses > 0 || !who) return 0;
    // The tabs share the queue: the next one would send the same rows.
    return navigator.locks.request(uploadLockName(who), async () => {
      const rows = await store.nextUploads(concurrency, now(), who);
      const outcomes = await Promise.all(rows.map(upload));
      const givenUp = rows.filter((_, at) => outcomes[at] === 'given-up').map(({ hash }) => hash);
      if (givenUp.length > 0) options.onTerminalFailures?.(givenUp);
      // Rows given up count as progress, rows left don't. With one given up and one left the
      // answer is 1, so the loop goes on after 200 ms; with both left it waits 5 seconds.
      return outcomes.filter(outcome => outcome !== 'left').length;
    });
  }

  /** Answers how many rows it has handled. */
  function drainOnce(): Promise<number> {
    // Calls during a drain get the same promise; it is cleared on failure too, or no later drain
    // could start.
    draining ??= drain().finally(() => {
      draining = undefined;
    });
    return draining;
  }

  async function step() {
    isStepping = true;
    const handled = await drainOnce().catch(error => {
      log.warn('drainOnce 失败', error);
      return 0;
    });
    isStepping = false;
    // A stop during the drain ends the loop here, as no timer was set that `stop` could have
    // cleared.
    if (!isRunning) return;
    const pause = handled > 0 ? busyPauseMs : idlePauseMs;
    timer = setTimeout(step, isKicked ? 0 : pause);
    isKicked = false;
  }

  function kick() {
    if (!isRunning) return;
    clearTimeout(timer);
    // Starting a second step now would leave two loops running, each with its own timer.
    if (isStepping) isKicked = true;
    else void step();
  }

  const add = (medium: Medium) => store.enqueueUpload({ ...medium, owner: owner() });

  return {
    start() {
      if (isRunning) return;
      isRunning = true;
      kick();
      addEventListener('online', kick);
    },
    stop() {
      isRunning = false;
      isKicked = false;
      clearTimeout(timer);
      removeEventListener('online', kick);
    },
    kick,
    drainOnce,

    /** Leaves the line to a task; one that hangs doesn't hold the uploads for ever. */
    async pauseWhile<Result>(task: () => Promise<Result>): Promise<Result> {
      let isReleased = false;
      function release() {
        // Both the time limit and the end of the task call this. Counting down twice would end
        // another task's pause.
        if (isReleased) return;
        isReleased = true;
        clearTimeout(limit);
        // With two tasks pausing, the first release brings the count to 1 and only the second
        // wakes the queue.
        if (--pauses === 0) kick();
      }
      pauses++;
      const limit = setTimeout(release, pauseMaxMs);
      try {
        return await task();
      } finally {
        release();
      }
    },

    /** Without a place in the line. False when nobody is logged in whose cloud could take it. */
    async sendNow(medium: Medium, blob: Blob): Promise<boolean> {
      // This row isn't stored, so a failure isn't noted for a retry but reaches the caller.
      const row = { ...medium, owner: owner(), attempts: 0, nextAt: 0 };
      return (await send(row, blob)) === 'handled';
    },

    async enqueue(medium: Medium): Promise<void> {
      await add(medium);
      kick();
    },

    /** The cloud lacks these: those whose bytes are still here are queued again. */
    async reportMissing(hashes: readonly string[]): Promise<void> {
      for (const hash of hashes) {
        // The same bytes would be too large again. Other noted failures don't keep a medium from
        // being queued anew.
        if ((await store.kvGet(rowPrefixes.uploadFailure + hash)) === 'FILE_TOO_LARGE') continue;
        const cached = await store.getBlob(hash);
        if (cached) await add(mediumOf(hash, cached));
      }
      kick();
    },
  };
}
