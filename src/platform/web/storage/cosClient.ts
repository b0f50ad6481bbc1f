import { createSingleFlight } from '@/common/async';
import { type StorageCredential, storagePrefixOf } from '@/common/storageCredential';
import type { HttpFailure } from '../requests/backEnd';
import { signObjectAddress } from './cosSignature';
import { readObject, writeObject } from './objectTransfer';
import { fetchStorageSts } from './storageApi';

export interface CosClientOptions {
  fetchStsImpl?(): Promise<StorageCredential>;
  /** Unix seconds. */
  now?(): number;
  /** Whose credential is wanted. */
  account?(): string | undefined;
  fetchImpl?: typeof fetch;
  readIdleMs?: number;
}

export type CosClient = ReturnType<typeof createCosClient>;

const defaultFileMaxBytes = 200 * 1024 * 1024;

const isRefusal = (error: unknown) => [401, 403].includes((error as HttpFailure | undefined)?.status ?? 0);

/** The signed-in account's area of the object storage, reached with short-lived credentials. */
export function createCosClient({
  fetchStsImpl = fetchStorageSts,
  now = () => Math.floor(Date.now() / 1000),
  account,
  fetchImpl,
  readIdleMs = 30_000,
}: CosClientOptions = {}) {
  let cached: StorageCredential | undefined;
  /** By this computer's clock, which may be hours off: a credential is only compared with its own times. */
  let receivedAt = 0;
  /** The session is another account's than this page's. Asking again at once would bring the same. */
  let mismatch: { who: string | undefined; until: number } | undefined;
  const fetching = createSingleFlight<'sts', StorageCredential>();

  const isFor = ({ prefix }: StorageCredential, who: string | undefined) =>
    !account || (!!who && prefix === storagePrefixOf(who));

  async function credential(margin = 60): Promise<StorageCredential> {
    const who = account?.();
    const isKnownMismatch = mismatch !== undefined && mismatch.who === who && mismatch.until > now();
    const isFresh = cached && now() - receivedAt < cached.expiredTime - cached.startTime - margin;
    if (cached && isFresh && (isFor(cached, who) || isKnownMismatch)) return cached;
    return fetching.run('sts', async () => {
      cached = await fetchStsImpl();
      receivedAt = now();
      mismatch = isFor(cached, who) ? undefined : { who, until: now() + 60 };
      return cached;
    });
  }

  function invalidate() {
    cached = undefined;
    mismatch = undefined;
  }

  /** A credential that was withdrawn before its time would fail every transfer until it runs out. */
  async function withFreshRetry<Result>(transfer: () => Promise<Result>): Promise<Result> {
    try {
      return await transfer();
    } catch (error) {
      if (!isRefusal(error)) throw error;
      invalidate();
      return transfer();
    }
  }

  /** Good for an hour at most. `expiresAt` in epoch milliseconds. */
  async function signedGetUrl(key: string, margin?: number) {
    const access = await credential(margin);
    const { startTime, expiredTime } = access;
    const age = Math.max(0, now() - receivedAt);
    const expires = Math.max(Math.min(startTime + age + 3600, expiredTime - 30), startTime + 60);
    return {
      url: await signObjectAddress(access, 'GET', key, [startTime, expires]),
      expiresAt: (receivedAt + expires - startTime) * 1000,
    };
  }

  return {
    prefix: async () => (await credential()).prefix,
    fileMaxBytes: async () => (await credential()).fileMaxBytes ?? defaultFileMaxBytes,
    invalidate,
    signedGetUrl,
    putObject: (key: string, body: Blob, contentType: string, { timeoutMs }: { timeoutMs?: number } = {}) =>
      withFreshRetry(async () => writeObject(await credential(), key, body, contentType, { timeoutMs })),
    getObject: (key: string) =>
      withFreshRetry(async () => readObject((await signedGetUrl(key)).url, readIdleMs, fetchImpl)),
  };
}
