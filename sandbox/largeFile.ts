import { wait } from '@/common/async';
import type { SandboxReply, SandboxRequest } from './router';

/** Slowly enough to see its progress, however large it is. */
async function* inPieces(bytes: Uint8Array) {
  const pieceBytes = Math.max(512 * 1024, Math.ceil(bytes.length / 24));
  for (let at = 0; at < bytes.length; at += pieceBytes) {
    if (at > 0) await wait(60);
    yield bytes.subarray(at, at + pieceBytes);
  }
}

/** A large file, or the rest of it. */
export function serveFile(bytes: Uint8Array, { headers }: SandboxRequest): SandboxReply {
  const start = Number(/^bytes=(\d+)-$/.exec(headers.range ?? '')?.[1] ?? 0);
  const common = { 'content-length': String(bytes.length - start), 'accept-ranges': 'bytes' };
  const range = { 'content-range': `bytes ${start}-${bytes.length - 1}/${bytes.length}` };
  return {
    status: start > 0 ? 206 : 200,
    headers: { ...common, ...(start > 0 && range) },
    body: inPieces(bytes.subarray(start)),
  };
}
