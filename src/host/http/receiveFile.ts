import { createHash, type Hash } from 'node:crypto';
import { on } from 'node:events';
import { type FileHandle, open } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { wait } from '@/common/async';

interface Source {
  /** Asks for what comes from byte `size` on. A server may send the whole file all the same. */
  ask(size: number): Promise<IncomingMessage>;
  signal?: AbortSignal;
  /** The pauses after failures that brought nothing. After the last one it fails. */
  backoffMs?: readonly number[];
}

export interface Reception extends Source {
  path: string;
  /** What the file holds already, and the hash of it. */
  size?: number;
  hash?: Hash;
  /** More than this isn't taken. */
  maxBytes?: number;
  onProgress?(size: number): void;
}

interface Place {
  /** Where an answer begins: behind the bytes that are there, or at the file's beginning. */
  at: number;
  /** Where the file ends, when the answer tells. */
  end: number;
}

function placeOf({ statusCode, statusMessage, headers }: IncomingMessage, size: number): Place {
  if (statusCode === 200) return { at: 0, end: 0 };
  if (statusCode !== 206 || size === 0) throw new Error(`HTTP ${statusCode}: ${statusMessage}`);
  const range = headers['content-range'] ?? '';
  const [, start, end] = /^bytes (\d+)-\d*(?:\/(\d+))?/.exec(range) ?? [];
  if (Number(start ?? -1) === size) return { at: size, end: Number(end ?? 0) };
  throw new Error(`续传响应 Content-Range 与请求不符: ${range}`);
}

/** The pieces of a file with their places, over as many connections as that takes. Where it begins anew, so do they. */
async function* piecesOf(
  { ask, signal, backoffMs = [1000, 2000, 5000, 10_000, 30_000] }: Source,
  size: number,
): AsyncGenerator<{ at: number; piece: Buffer }> {
  let furthest = size;
  for (let failures = 0; ; ) {
    const before = furthest;
    try {
      signal?.throwIfAborted();
      const response = await ask(size);
      try {
        // It holds all that has come in, also after the connection broke: a stream's own reader would drop that.
        const incoming = on(response, 'data', { close: ['end'], highWaterMark: 64, lowWaterMark: 16 });
        const { at, end } = placeOf(response, size);
        size = at;
        yield { at, piece: Buffer.alloc(0) };
        for await (const [piece] of incoming) {
          yield { at: size, piece };
          size += piece.length;
          furthest = Math.max(furthest, size);
        }
        if (size >= end) return;
        throw new Error(`下载中断：只收到 ${size} / ${end} 字节`);
      } finally {
        response.destroy();
      }
    } catch (error) {
      signal?.throwIfAborted();
      failures = furthest > before ? 0 : failures + 1;
      if (failures > backoffMs.length) throw error;
      await wait(backoffMs[Math.max(0, failures - 1)] ?? 0, signal);
    }
  }
}

/**
 * Receives a file. A connection that breaks off is taken up where it ended, for as long as that brings something; what
 * the disk refuses fails at once.
 */
export async function receiveFile({
  path,
  size = 0,
  hash = createHash('sha256'),
  maxBytes = Infinity,
  onProgress,
  ...source
}: Reception): Promise<{ hash: string; size: number }> {
  let file: FileHandle | undefined;
  try {
    for await (const { at, piece } of piecesOf(source, size)) {
      if (!file || at < size) {
        await file?.close();
        file = await open(path, at > 0 ? 'a' : 'w');
        if (at < size) hash = createHash('sha256');
        size = at;
      }
      // Each piece is on its way to the disk before the next is taken, so that the file never grows after a failure.
      const wanted = piece.subarray(0, maxBytes - size);
      await file.writeFile(wanted);
      hash.update(wanted);
      size += wanted.length;
      onProgress?.(size);
      if (size === maxBytes) break;
    }
  } finally {
    await file?.close();
  }
  return { hash: hash.digest('hex'), size };
}
