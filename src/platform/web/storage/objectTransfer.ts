import { codedError } from '@/common/errors';
import type { BucketAccess } from '@/common/storageCredential';
import { httpFailure } from '../requests/backEnd';
import { signObjectAddress } from './cosSignature';

export interface WriteOptions {
  /** The limit for the whole transfer; without one the bytes may take as long as they need while they keep leaving. */
  timeoutMs?: number;
  idleMs?: number;
}

/** By the one kind of request that tells how far the bytes of a large film have come. */
function putSteadily(
  address: string,
  body: Blob,
  contentType: string,
  { timeoutMs = 0, idleMs = 60_000 }: WriteOptions,
): Promise<XMLHttpRequest> {
  const request = new XMLHttpRequest();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const sent = new Promise<XMLHttpRequest>((resolve, reject) => {
    const giveUp = () => reject(codedError('COS_WRITE_TIMEOUT', '上传超时'));
    function keepAlive() {
      clearTimeout(timer);
      timer = setTimeout(() => {
        giveUp();
        request.abort();
      }, idleMs);
    }
    request.upload.onprogress = keepAlive;
    request.onload = () => resolve(request);
    request.onerror = () => reject(new TypeError('Failed to fetch'));
    request.ontimeout = giveUp;
    request.open('PUT', address);
    request.setRequestHeader('Content-Type', contentType);
    request.timeout = timeoutMs;
    request.send(body);
    keepAlive();
  });
  return sent.finally(() => clearTimeout(timer));
}

export async function writeObject(
  access: BucketAccess,
  key: string,
  body: Blob,
  contentType: string,
  options: WriteOptions = {},
): Promise<void> {
  // By the credential's own times: this machine's clock may be wrong.
  const { expiredTime, startTime = expiredTime - 86_400 } = access;
  const address = await signObjectAddress(access, 'PUT', key, [startTime, expiredTime]);
  const { status, responseText } = await putSteadily(address, body, contentType, options);
  if (status >= 200 && status < 300) return;
  const reason = /<Message>([^<]*)<\/Message>/.exec(responseText)?.[1];
  throw httpFailure(reason || `HTTP ${status}`, status);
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
