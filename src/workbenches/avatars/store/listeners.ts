import { createLog } from '@/common/log';

/** Those who follow a list. One that fails keeps none of the others from hearing. */
export function createListeners<Value>(tag: string) {
  const log = createLog(tag);
  const listeners = new Set<(value: Value) => void>();
  return {
    tell(value: Value) {
      for (const listener of [...listeners]) {
        try {
          listener(value);
        } catch (error) {
          log.error('订阅者回调抛异常，已隔离', error);
        }
      }
    },
    /** Answers how to stop listening. */
    subscribe(listener: (value: Value) => void): () => void {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}
