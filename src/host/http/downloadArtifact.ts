import { createHash, type Hash } from 'node:crypto';
import { on } from 'node:events';
import { createReadStream } from 'node:fs';
import { mkdir, open, rm, stat } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { dirname } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { redactUrl } from '@/common/redact';
import { requestWithRedirects } from './requestWithRedirects';

/** A large file that is known before it is downloaded. */
export interface Artifact {
  url: string;
  /** Lower-case hexadecimal. */
  sha256: string;
  sizeBytes: number;
}

export interface DownloadProgress {
  receivedBytes: number;
  totalBytes: number;
}

export interface ArtifactDownload {
  artifact: Artifact;
  destPath: string;
  /** Ends the download at once, and it fails with the signal's reason. What has come in stays for the next call. */
  signal: AbortSignal;
  onProgress(progress: DownloadProgress): void;
  /** The pauses after failures that brought nothing. After the last one the download fails. */
  backoffMs?: readonly number[];
  idleTimeoutMs?: number;
}

export class ChecksumMismatchError extends Error {
  override name = 'ChecksumMismatchError';

  constructor(
    readonly expected: string,
    readonly actual: string,
  ) {
    super(`文件校验不符：应为 ${expected}，实为 ${actual}`);
  }
}

/** Refuses an address from which somebody on the way could change the file: downloads are run. */
export function checkAddress({ protocol, hostname }: URL): void {
  const isLoopback = ['127.0.0.1', '[::1]', 'localhost'].includes(hostname);
  if (protocol !== 'https:' && !(protocol === 'http:' && isLoopback)) {
    throw new Error('下载地址不是安全连接（https），已拒绝下载。');
  }
}

type DownloadPlan = 'fresh' | 'resume' | 'skip' | 'restart';

function planDownload(size: number, { sizeBytes }: Artifact): DownloadPlan {
  if (size === 0) return 'fresh';
  if (size === sizeBytes) return 'skip';
  return size < sizeBytes ? 'resume' : 'restart';
}

const sizeOf = (path: string) =>
  stat(path).then(
    ({ size }) => size,
    () => 0,
  );

/** Where the bytes of an answer go: behind those that are there, or over them. */
function readOffset(response: IncomingMessage, size: number): number {
  const { statusCode, statusMessage, headers } = response;
  if (statusCode === 200) return 0;
  if (statusCode !== 206 || size === 0) throw new Error(`HTTP ${statusCode}: ${statusMessage}`);
  const range = headers['content-range'] ?? '';
  if (Number(/^bytes (\d+)-/.exec(range)?.[1] ?? -1) === size) return size;
  throw new Error(`续传响应 Content-Range 与请求不符: ${range}`);
}

/** Yields all that has come in, also after the connection broke: a stream's own reader would drop what it holds. */
async function* chunksOf(pieces: AsyncIterable<unknown[]>): AsyncGenerator<Buffer> {
  for await (const [chunk] of pieces) yield chunk as Buffer;
}

/**
 * Downloads a file, and completes when it is, byte for byte, what was promised. It goes on from a partial file, asks
 * again for as long as that brings something, and loads a damaged file once more.
 */
export async function downloadArtifact({
  artifact,
  destPath,
  signal,
  onProgress,
  backoffMs = [1000, 2000, 5000, 10_000, 30_000],
  idleTimeoutMs = 60_000,
}: ArtifactDownload): Promise<void> {
  const { url, sha256, sizeBytes } = artifact;
  const report = (receivedBytes: number) => onProgress({ receivedBytes, totalBytes: sizeBytes });

  async function addFile(hash: Hash): Promise<void> {
    let read = 0;
    for await (const chunk of createReadStream(destPath, { signal, highWaterMark: 1024 * 1024 })) {
      hash.update(chunk);
      read += chunk.length;
      report(read);
    }
  }

  /** Answers the hash of the whole file. */
  async function transfer(size: number): Promise<string> {
    // Before the request: its answer would wait, and might be given up, until a large file is read.
    let hash = createHash('sha256');
    if (size > 0) await addFile(hash);
    const { response } = await requestWithRedirects(url, {
      headers: size > 0 ? { Range: `bytes=${size}-` } : {},
      checkAddress,
      idleTimeout: {
        ms: idleTimeoutMs,
        message: `空闲超时（${idleTimeoutMs}ms 内无数据）: ${redactUrl(url)}`,
      },
      signal,
    });
    const chunks = chunksOf(on(response, 'data', { close: ['end'], highWaterMark: 64, lowWaterMark: 16 }));
    try {
      let received = readOffset(response, size);
      if (received === 0) hash = createHash('sha256');
      // Each piece is on its way to the disk before the next is taken, so that the file never grows after a failure.
      const file = await open(destPath, received > 0 ? 'a' : 'w');
      try {
        report(received);
        for await (const chunk of chunks) {
          const wanted = chunk.subarray(0, sizeBytes - received);
          await file.writeFile(wanted);
          hash.update(wanted);
          received += wanted.length;
          report(received);
          if (received === sizeBytes) break;
        }
      } finally {
        await file.close();
      }
      return hash.digest('hex');
    } finally {
      response.destroy();
    }
  }

  async function hashFile(): Promise<string> {
    const hash = createHash('sha256');
    await addFile(hash);
    return hash.digest('hex');
  }

  await mkdir(dirname(destPath), { recursive: true });
  let isSecondLoad = false;
  for (let failures = 0; ; ) {
    signal.throwIfAborted();
    const size = await sizeOf(destPath);
    const plan = planDownload(size, artifact);
    if (plan === 'restart') {
      await rm(destPath);
      continue;
    }
    try {
      const actual = plan === 'skip' ? await hashFile() : await transfer(size);
      if (actual === sha256) return;
      await rm(destPath);
      if (isSecondLoad) throw new ChecksumMismatchError(sha256, actual);
      isSecondLoad = true;
    } catch (error) {
      signal.throwIfAborted();
      if (error instanceof ChecksumMismatchError) throw error;
      failures = (await sizeOf(destPath)) > size ? 0 : failures + 1;
      if (failures > backoffMs.length) throw error;
      await sleep(backoffMs[Math.max(0, failures - 1)], undefined, { signal }).catch(() => {});
    }
  }
}
