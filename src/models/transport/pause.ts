import { wait } from '@/common/async';

type Pause = (ms: number) => Promise<void>;

let current: Pause = wait;

/** The wait between the attempts of a retry or a poll. */
export const pause: Pause = ms => current(ms);

/** Tests and practice runs make the waits short; answers how to end that. */
export function replacePause(next: Pause): () => void {
  const before = current;
  current = next;
  return () => {
    current = before;
  };
}
