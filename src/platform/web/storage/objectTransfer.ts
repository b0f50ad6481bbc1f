import { codedError } from '@/common/errors';
import type { BucketAccess } from '@/common/storageCredential';
import { httpFailure } from '../requests/backEnd';
import { signObjectAddress } from './cosSignature';

/** A minute, and the time that the bytes take at 64 KiB a second. */
const writeTimeoutMs = (bytes: number) => 60_000 + Math.ceil(bytes / 64);

export interface WriteOptions {
  timeoutMs?: number;
  fetchImpl?: typeof fetch;
}

export async function writeObject(
  access: BucketAccess,
  key: string,
  body: Blob,
  contentType: string,
  { timeoutMs = writeTimeoutMs(body.size), fetchImpl = fetch }: WriteOptions = {},
): Promise<void> {
  // By the credential's own times: this machine's clock may be wrong.
  const { expiredTime, startTime = expiredTime - 86_400 } = access;
  const response = await fetchImpl(await signObjectAddress(access, 'PUT', key, [startTime, expiredTime]), {
    method: 'PUT',
    headers: { 'Content-Type': contentType },
    body,
    credentials: 'omit',
    signal: AbortSignal.timeout(timeoutMs),
  });
  if (response.ok) return;
  const reason = /<Message>([^<]*)<\/Message>/.exec(await response.text())?.[1];
  throw httpFailure(reason || `HTTP ${response.status}`, response.status);
}

/** An answer's bytes. They may take as long as they need while they keep arriving. */
export async function readSteadily(
  idleMs: number,
  ask: (signal: AbortSignal) => Promise<Response>,
): Promise<Blob> {
  const transfer = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  function keepAlive() {
    clearTimeout(timer);
    timer = setTimeout(() => transfer.abort(), idleMs);
  }

  try {
    keepAlive();
    const { signal } = transfer;
    const { headers, body } = await ask(signal);
    keepAlive();
    const watched = new TransformStream<Uint8Array, Uint8Array>({
      transform(piece, stream) {
        keepAlive();
        stream.enqueue(piece);
      },
    });
    const bytes = await new Response(body?.pipeThrough(watched, { signal })).blob();
    return new Blob([bytes], { type: headers.get('content-type') ?? '' });
  } catch (error) {
    if (!transfer.signal.aborted) throw error;
    throw codedError('COS_READ_TIMEOUT', `读取超时：${Math.round(idleMs / 1000)} 秒没有收到数据`);
  } finally {
    clearTimeout(timer);
  }
}

export const readObject = (address: string, idleMs: number, fetchImpl = fetch): Promise<Blob> =>
  readSteadily(idleMs, async signal => {
    const response = await fetchImpl(address, { credentials: 'omit', signal });
    if (response.ok && response.body) return response;
    void response.body?.cancel().catch(() => {});
    throw httpFailure(`COS 读取失败（HTTP ${response.status}）`, response.status);
  });
