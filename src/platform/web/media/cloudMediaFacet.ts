/*
 * Answers whether media lie in the account's cloud and queues those that don't. Each member opens
 * the shared context when it is called, so creating the facet opens nothing. Key lookups go
 * through `fetchMediaKeys`, while waiting and failed uploads are read from the store.
 */
import type { CloudMediaFacet } from '../../cloudMedia/facet';
import { readAccountId } from '../../identity';
import { PlatformUnsupportedError } from '../../unsupported';
import type { WebMediaContext } from '../context';
import { readMedium, rememberKey } from './readMedia';
import { mediumOf, rowPrefixes } from './rows';

export function createWebCloudMedia(open: () => Promise<WebMediaContext>): CloudMediaFacet {
  const isInCloud = async (hash: string) => hash in (await (await open()).fetchMediaKeys([hash]));

  return {
    async ensureUploaded({ source, ext: given }) {
      if (source.kind !== 'webBlob') throw new PlatformUnsupportedError('web.cloudMedia.localFile');
      const { hash } = source;
      const { store, queue } = await open();
      const cached = await store.getBlob(hash);
      const medium = cached && mediumOf(hash, cached);
      // The first extension that isn't empty wins: the caller's, the one remembered for this hash,
      // the one of the cached medium, then `bin`.
      const ext = given || (await store.kvGet(rowPrefixes.extension + hash)) || medium?.ext || 'bin';
      // Saved while nobody was logged in, it waits for nobody.
      if (medium && !(await store.isQueuedFor(hash, readAccountId())) && !(await isInCloud(hash)))
        await queue.enqueue({ ...medium, ext });
      // The answer doesn't wait for the upload itself, only for its place in the queue. Where no
      // bytes are cached, nothing is queued and the hash comes back all the same.
      return { hash, ext };
    },
    isInCloud,
    async inCloud(hashes) {
      const { store, fetchMediaKeys } = await open();
      const found = await fetchMediaKeys(hashes);
      await Promise.all(Object.entries(found).map(([hash, key]) => rememberKey(store, hash, key)));
      return new Set(Object.keys(found));
    },
    async download(hash) {
      await readMedium(await open(), hash);
      return true;
    },
    pendingCount: async (...asked) => (await open()).store.pendingCount(...asked),
    uploadFailed: async hash => (await open()).store.kvGet(rowPrefixes.uploadFailure + hash),
    fileMaxBytes: async () => (await open()).cos.fileMaxBytes(),
  };
}
