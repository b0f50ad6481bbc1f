import { createSingleFlight } from '@/common/async';
import type { HostApi } from '@/common/bridge/api';
import { createLog } from '@/common/log';
import type { AccountIdentity } from '@/common/results';
import type { SyncDb } from './syncDb';
import type { CloudUploadRow } from './syncRows';
import {
  classifyUploadFailure,
  quotaRetryMs,
  type UploadFailure,
  uploadLockName,
  uploadRetryMs,
} from './uploadFailure';

const log = createLog('cloudMedia');

const idleMs = 5000;

/** The reasons which say that the file is not what it was when it was hashed. */
export const isFileChanged = (reason: string | undefined) =>
  reason === 'HASH_MISMATCH' || reason === 'FILE_MISSING';

export interface UploadLoopOptions {
  api: Pick<HostApi, 'cloudMediaUpload'>;
  db(): Promise<SyncDb>;
  identity(): AccountIdentity | null;
  now(): number;
  sleep(ms: number): Promise<void>;
  /** Whether a call that was refused may be repeated with a renewed login. */
  recoverIdentity?(requestedAt: number): Promise<boolean>;
  onTokenUpdated(listener: () => void): () => void;
  onQuotaExceeded?(): void;
  /** This medium won't reach the cloud. */
  onGivenUp?(hash: string): void;
}

function failureOf(code: string): UploadFailure {
  if (code === 'ENOENT') return { code: 'FILE_MISSING' };
  const status = /^(?:HTTP|COS)_(\d{3})$/.exec(code)?.[1];
  return status ? { code, status: Number(status) } : { code };
}

/** Sends the queued media of the signed-in account, one after the other. */
export function createUploadLoop(options: UploadLoopOptions) {
  const { api, db, identity, now, sleep, recoverIdentity, onTokenUpdated, onQuotaExceeded, onGivenUp } =
    options;
  const passes = createSingleFlight<'pass', number>();
  /** The login was refused; a new token ends the pause. */
  let isPaused = false;
  let hasWarnedOfQuota = false;
  let running: symbol | undefined;

  const followToken = () =>
    onTokenUpdated(() => {
      isPaused = false;
    });
  let unfollowToken: (() => void) | undefined = followToken();

  async function noteFailure(row: CloudUploadRow, code: string) {
    const rows = await db();
    const failure = classifyUploadFailure(failureOf(code));
    if (failure.kind === 'terminal') {
      log.warn('放弃', row.hash, failure.reason);
      await rows.putUpload({ ...row, state: 'failed', failed: failure.reason });
      if (isFileChanged(failure.reason)) await rows.deleteHashRow(row.path);
      onGivenUp?.(row.hash);
    } else if (failure.kind === 'quota') {
      log.warn('云端配额已满，1 小时后重试', row.hash);
      if (!hasWarnedOfQuota) onQuotaExceeded?.();
      hasWarnedOfQuota = true;
      await rows.putUpload({ ...row, nextAt: now() + quotaRetryMs });
    } else {
      log.warn('上传失败，退避重试', row.hash, code);
      await rows.putUpload({
        ...row,
        attempts: row.attempts + 1,
        nextAt: now() + uploadRetryMs(row.attempts),
      });
    }
  }

  /** Another account may have signed in meanwhile: it must not get this one's media. */
  function identityOf(owner: string) {
    const current = identity();
    return current?.apiId === owner ? current : null;
  }

  async function upload(row: CloudUploadRow, caller: AccountIdentity, isRetry = false): Promise<void> {
    const requestedAt = now();
    const { path: filePath, hash, ext, mime } = row;
    const answer = await api.cloudMediaUpload({ filePath, hash, ext, mime, identity: caller });
    if (answer.success) return (await db()).putUpload({ ...row, state: 'uploaded' });
    if (answer.code !== 'INTROSPECT_REJECTED' || !recoverIdentity) return noteFailure(row, answer.code);
    const renewed = (await recoverIdentity(requestedAt)) && !isRetry && identityOf(row.owner);
    if (renewed) return upload(row, renewed, true);
    // The refusal says nothing of the next account's login.
    if (identityOf(row.owner)) isPaused = true;
  }

  const drainOnce = () =>
    passes.run('pass', async () => {
      const caller = identity();
      if (!caller || isPaused) return 0;
      // The windows share the queue: the next one would send the same row.
      return navigator.locks.request(uploadLockName(caller.apiId), async () => {
        const [row] = await (await db()).dueUploads(caller.apiId, now(), 1);
        if (!row) return 0;
        await upload(row, identityOf(row.owner) ?? caller);
        return 1;
      });
    });

  async function loop(generation: symbol) {
    while (running === generation) {
      const tried = await drainOnce().catch(error => void log.warn('上传轮次出错', error));
      if (running === generation) await sleep(tried ? 0 : idleMs);
    }
  }

  return {
    drainOnce,
    start() {
      isPaused = false;
      unfollowToken ??= followToken();
      if (running) return;
      running = Symbol();
      void loop(running);
    },
    stop() {
      running = undefined;
      unfollowToken?.();
      unfollowToken = undefined;
    },
  };
}
