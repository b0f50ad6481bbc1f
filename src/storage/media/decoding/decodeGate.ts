import { markOperation } from '@/common/recentOperations';

/** Bounds how many pictures decode at once. Waiters are served in the order in which they came. */
export function createDecodeGate(slots: number) {
  let held = 0;
  const waiters: (() => void)[] = [];
  return {
    async acquire(): Promise<void> {
      if (held < slots) held += 1;
      else await new Promise<void>(resolve => waiters.push(resolve));
    },
    release(): void {
      const next = waiters.shift();
      if (next) next();
      else held -= 1;
    },
    active: () => held,
    waiting: () => waiters.length,
  };
}

export const imageDecodeGate = createDecodeGate(8);

const longestHoldMs = 8000;
const slowDecodeMs = 120;

/**
 * Calls `admit` when a picture may be decoded: with a free slot, or without one when the gate is congested. Answers
 * the way to say that the picture has settled or is no longer wanted.
 */
export function awaitDecodeTurn(admit: () => void, gate = imageDecodeGate): () => void {
  let phase: 'waiting' | 'withSlot' | 'withoutSlot' | 'over' = 'waiting';
  let startedAt: number | undefined;
  let timer = setTimeout(
    () => {
      markOperation('gate-timeout');
      begin('withoutSlot');
    },
    Math.min(2500 + 300 * gate.waiting(), 20_000),
  );

  function begin(how: typeof phase) {
    phase = how;
    startedAt = performance.now();
    admit();
  }

  function end() {
    clearTimeout(timer);
    if (startedAt !== undefined && performance.now() - startedAt >= slowDecodeMs)
      markOperation('decode-slow');
    startedAt = undefined;
    if (phase === 'withSlot') gate.release();
    phase = 'over';
  }

  void gate.acquire().then(() => {
    if (phase !== 'waiting') return gate.release();
    clearTimeout(timer);
    // A lazy picture that is never scrolled to never settles.
    timer = setTimeout(end, longestHoldMs);
    begin('withSlot');
  });
  return end;
}
