import type { FoxEnvironment } from './records';

/** Steps that are still to come, and can all be called off. */
export function createTimers(schedule: FoxEnvironment['schedule']) {
  const pending = new Set<() => void>();
  return {
    after(ms: number, deed: () => void): void {
      const cancel = schedule(() => {
        pending.delete(cancel);
        deed();
      }, ms);
      pending.add(cancel);
    },
    cancel(): void {
      for (const cancel of pending) cancel();
      pending.clear();
    },
  };
}
