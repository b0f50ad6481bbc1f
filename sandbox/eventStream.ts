import { wait } from '@/common/async';
import type { SandboxReply } from './router';

/**
 * A stream of server-sent events. It is cut without regard to lines and characters, as networks do: whoever reads it
 * has to put the pieces together.
 */
export function eventStream(events: Iterable<string>, { pieceMs = 15, pieceBytes = 97 } = {}): SandboxReply {
  async function* pieces() {
    const bytes = new TextEncoder().encode([...events].join(''));
    for (let start = 0; start < bytes.length; start += pieceBytes) {
      await wait(pieceMs);
      yield bytes.subarray(start, start + pieceBytes);
    }
  }
  return { headers: { 'content-type': 'text/event-stream', 'cache-control': 'no-cache' }, body: pieces() };
}

export const dataEvent = (data: unknown) =>
  `data: ${typeof data === 'string' ? data : JSON.stringify(data)}\n\n`;
