import { createLog } from '@/common/log';

const log = createLog('AppContent');

const writes = new Set<() => Promise<unknown>>();

/**
 * For a store that gathers changes before it writes them. `write` is called when the user turns away from the window and
 * before the page goes, and may be called when nothing waits. Answers how to withdraw it.
 */
export function joinPendingWrites(write: () => Promise<unknown>): () => void {
  writes.add(write);
  return () => void writes.delete(write);
}

/** Has all stores write. One that fails keeps none of the others from it. */
export async function writePending(): Promise<void> {
  await Promise.all(
    [...writes].map(async write => {
      try {
        await write();
      } catch (error) {
        log.error('关闭前写入未完成:', error);
      }
    }),
  );
}
