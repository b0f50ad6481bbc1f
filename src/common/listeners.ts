import { createLog } from './log';

const log = createLog('listeners');

export interface Listeners<Arguments extends unknown[] = []> {
  /** Answers how to stop listening. */
  add(listener: (...values: Arguments) => void): () => void;
  call(...values: Arguments): void;
  isEmpty(): boolean;
}

/** A set of listeners in which one that fails doesn't keep the others from hearing. */
export function createListeners<Arguments extends unknown[] = []>(): Listeners<Arguments> {
  const listeners = new Set<(...values: Arguments) => void>();
  return {
    add(listener) {
      // A function of its own, so that the same listener can be added twice and removed once.
      const entry = (...values: Arguments) => listener(...values);
      listeners.add(entry);
      return () => void listeners.delete(entry);
    },
    call(...values) {
      for (const listener of [...listeners]) {
        if (!listeners.has(listener)) continue;
        try {
          listener(...values);
        } catch (error) {
          log.error('a listener failed:', error);
        }
      }
    },
    isEmpty: () => listeners.size === 0,
  };
}

/** A set of listeners for each key. */
export function createKeyedListeners<Arguments extends unknown[] = []>() {
  const byKey = new Map<string, Listeners<Arguments>>();
  return {
    add(key: string, listener: (...values: Arguments) => void): () => void {
      const listeners = byKey.get(key) ?? createListeners();
      byKey.set(key, listeners);
      const remove = listeners.add(listener);
      return () => {
        remove();
        if (listeners.isEmpty() && byKey.get(key) === listeners) byKey.delete(key);
      };
    },
    /** Answers whether anybody listens. */
    call(key: string, ...values: Arguments): boolean {
      const listeners = byKey.get(key);
      listeners?.call(...values);
      return listeners !== undefined;
    },
  };
}
