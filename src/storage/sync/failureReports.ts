import type { CloudSyncEngine } from '../cloudSync';
import type { SyncAdapter } from './records';

/**
 * A record often reaches the cloud before the upload of its medium is given up. It is sent again then, and tells the
 * other devices that nothing will follow. Each once: to name a medium may queue its upload anew.
 */
export function createFailureReports(
  adapters: readonly Pick<SyncAdapter, 'store' | 'listLocal' | 'mediaHashOf'>[],
  markDirty: CloudSyncEngine['markDirty'],
) {
  const library = adapters.find(({ store }) => store === 'library');
  const told = new Set<string>();
  return async ({ hashes }: { hashes: readonly string[] }): Promise<void> => {
    const news = new Set(hashes.filter(hash => !told.has(hash)));
    for (const hash of news) told.add(hash);
    if (!library || news.size === 0) return;
    for (const { id, body } of await library.listLocal()) {
      if (news.has(library.mediaHashOf?.(body) ?? '')) markDirty('library', id, 'put');
    }
  };
}
