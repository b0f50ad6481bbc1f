import { createHash, type Hash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { mkdir, rm, stat } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { dirname } from 'node:path';
import { redactUrl } from '@/common/redact';
import { receiveFile } from './receiveFile';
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

const sizeOf = (path: string) =>
  stat(path).then(
    ({ size }) => size,
    () => 0,
  );

/**
 * Downloads a file, and completes when it is, byte for byte, what was promised. It goes on from a partial file, asks
 * again for as long as that brings something, and loads a damaged file once more.
 */
export async function downloadArtifact({
  artifact,
  destPath,
  signal,
  onProgress,
  backoffMs,
  idleTimeoutMs = 60_000,
}: ArtifactDownload): Promise<void> {
  const { url, sha256, sizeBytes } = artifact;
  const report = (receivedBytes: number) => onProgress({ receivedBytes, totalBytes: sizeBytes });

  async function hashFile(): Promise<Hash> {
    const hash = createHash('sha256');
    let read = 0;
    for await (const chunk of createReadStream(destPath, { signal, highWaterMark: 1024 * 1024 })) {
      hash.update(chunk);
      read += chunk.length;
      report(read);
    }
    return hash;
  }

  async function ask(size: number): Promise<IncomingMessage> {
    const { response } = await requestWithRedirects(url, {
      headers: size > 0 ? { Range: `bytes=${size}-` } : {},
      checkAddress,
      idleTimeout: {
        ms: idleTimeoutMs,
        message: `空闲超时（${idleTimeoutMs}ms 内无数据）: ${redactUrl(url)}`,
      },
      signal,
    });
    return response;
  }

  /** Answers the hash of the whole file. */
  async function load(): Promise<string> {
    if ((await sizeOf(destPath)) > sizeBytes) await rm(destPath);
    const size = await sizeOf(destPath);
    const hash = size > 0 ? await hashFile() : undefined;
    if (hash && size === sizeBytes) return hash.digest('hex');
    const options = { path: destPath, size, hash, maxBytes: sizeBytes, ask, signal, backoffMs };
    return (await receiveFile({ ...options, onProgress: report })).hash;
  }

  await mkdir(dirname(destPath), { recursive: true });
  for (let isSecondLoad = false; ; isSecondLoad = true) {
    const actual = await load().catch(error => {
      signal.throwIfAborted();
      throw error;
    });
    if (actual === sha256) return;
    await rm(destPath);
    if (isSecondLoad) throw new ChecksumMismatchError(sha256, actual);
  }
}
