import { wait } from '@/common/async';
import type { SandboxReply } from './router';

/** Unless a test wants it longer. */
const longestMs = 4000;

/**
 * A stream of server-sent events. It is cut without regard to lines and characters, as networks do: whoever reads it
 * has to put the pieces together. `seconds` is how long it takes in all.
 */
export function eventStream(events: Iterable<string>, { seconds }: { seconds?: number } = {}): SandboxReply {
  const pieceBytes = 97;
  async function* pieces() {
    const bytes = new TextEncoder().encode([...events].join(''));
    const shareOf = (ms: number) => (ms * pieceBytes) / bytes.length;
    const pieceMs = seconds === undefined ? Math.min(15, shareOf(longestMs)) : shareOf(seconds * 1000);
    for (let start = 0; start < bytes.length; start += pieceBytes) {
      await wait(pieceMs);
      yield bytes.subarray(start, start + pieceBytes);
    }
  }
  return { headers: { 'content-type': 'text/event-stream', 'cache-control': 'no-cache' }, body: pieces() };
}

export const dataEvent = (data: unknown) =>
  `data: ${typeof data === 'string' ? data : JSON.stringify(data)}\n\n`;
