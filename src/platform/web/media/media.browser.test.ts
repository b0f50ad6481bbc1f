/*
 * Runs the media store, the upload queue and the media facet on the browser's real IndexedDB, with
 * the cloud replaced by stubs. `setUp` opens a store under a random name, so that tests share no
 * rows, and gives the queue a clock that moves only when a test moves it. No test calls
 * `queue.start`; they send what waits with `drainOnce`. Lookup batching, stalled reads and the
 * pace of downloads are tested beside that.
 */
import { expect, test, vi } from 'vitest';
import { downloadBlob } from '@/common/downloadBlob';
import { storagePrefixOf } from '@/common/storageCredential';
import type { WebMediaContext } from '../context';
import { httpFailure } from '../requests/backEnd';
import { batchMediaKeyLookups } from '../storage/batchLookups';
import { readObject } from '../storage/objectTransfer';
import { createUploadQueue, type UploadQueueOptions } from '../storage/uploadQueue';
import { createWebMediaFacet } from './mediaFacet';
import { openWebMediaStore } from './mediaStore';

const mediumNamed = (hash: string) => ({ hash, ext: 'png', mime: 'image/png', size: 1 });

/**
 * `options` are spread last, so a test can replace the store and the cloud of the queue too, not
 * just its callbacks.
 */
async function setUp(options: Partial<UploadQueueOptions> = {}) {
  const store = await openWebMediaStore(crypto.randomUUID(), {
    protectedHashes: async () => new Set(['protected']),
  });
  const cos = { prefix: async () => storagePrefixOf('7'), putObject: vi.fn(async () => {}) };
  const clock = { now: 0 };
  const queue = createUploadQueue({
    store,
    cos,
    // Answers that the cloud doesn't have the medium yet, so the queue has to call `putObject`.
    prepare: async ({ hash, ext }) => ({ registered: false, key: hash, ext }),
    report: async () => {},
    now: () => clock.now,
    owner: () => '7',
    ...options,
  });
  const put = (hash: string, lastAccess = 0) => store.putBlob(hash, new Blob(['x']), 'image/png', lastAccess);
  return { store, cos, clock, queue, put };
}

test('eviction keeps what only this browser has; a wipe takes what was given up, and it counts no more', async () => {
  const { store, queue, put } = await setUp();
  const hashes = ['cached', 'queued', 'protected', 'given-up', 'new'];
  // Only `new` gets a current access time. Nothing else protects it, yet the first eviction spares
  // it, while `cached`, last used at 0, goes.
  for (const hash of hashes) await put(hash, hash === 'new' ? Date.now() : 0);
  await queue.enqueue(mediumNamed('queued'));
  await store.kvSet('uploadFail:given-up', 'FILE_TOO_LARGE');
  const kept = () => Promise.all(hashes.map(store.hasBlob));

  await store.evictLru(0);
  expect(await kept()).toEqual([false, true, true, true, true]);
  expect(await store.countGivenUp()).toBe(1);

  await store.clearAccountState({ withWork: false });
  expect(await store.countGivenUp()).toBe(1);
  // With the work included, the wipe also takes `given-up` and `new`. What is queued or protected
  // stays even now.
  await store.clearAccountState({ withWork: true });
  expect(await kept()).toEqual([false, true, true, false, false]);
  // The row with the reason outlives the wipe, but it no longer counts once the bytes are gone.
  expect(await store.kvGet('uploadFail:given-up')).toBe('FILE_TOO_LARGE');
  expect(await store.countGivenUp()).toBe(0);
});

test('an upload backs off, rests at a full quota, is given up, and loses its reason when it succeeds after all', async () => {
  const [onQuotaExceeded, onTerminalFailures] = [vi.fn(), vi.fn()];
  const { store, cos, clock, queue, put } = await setUp({ onQuotaExceeded, onTerminalFailures });
  await put('a');
  await queue.enqueue(mediumNamed('a'));
  const waits: number[] = [];
  // One code for each round: two plain failures, two full quotas and one failure that is final.
  for (const code of ['', '', 'QUOTA_EXCEEDED', 'QUOTA_EXCEEDED', 'HASH_MISMATCH']) {
    cos.putObject.mockRejectedValueOnce(httpFailure('no', 400, code));
    await queue.drainOnce();
    // An infinite time lists the row however late its next try is. After the fifth failure there
    // is no row, so the loop ends with four waits noted.
    const [row] = await store.nextUploads(1, Number.POSITIVE_INFINITY, '7');
    if (!row) break;
    waits.push(row.nextAt - clock.now);
    // Moves the clock to the moment the row falls due; otherwise the next drain would find nothing
    // to send.
    clock.now = row.nextAt;
  }
  // Plain failures double the wait from 2 to 4 seconds, and a full quota waits an hour each time.
  // The quota is announced once although it was hit twice.
  expect(waits).toEqual([2000, 4000, 3_600_000, 3_600_000]);
  expect(onQuotaExceeded).toHaveBeenCalledOnce();
  expect(onTerminalFailures.mock.calls).toEqual([[['a']]]);

  // `a` still has its bytes and is queued again, `gone` has none, hence the single upload. The
  // five rejections are used up, so `putObject` succeeds now.
  await queue.reportMissing(['a', 'gone']);
  expect(await queue.drainOnce()).toBe(1);
  expect(await store.kvGet('uploadFail:a')).toBeNull();
});

test('a full browser makes room for what is only here; what does not fit even so lies in the cloud alone', async () => {
  const { store, cos, queue, put } = await setUp();
  await put('cached');
  // A save needs only the store and the queue, so the cast leaves the rest of the context out.
  const media = createWebMediaFacet(async () => ({ store, queue }) as unknown as WebMediaContext);
  const save = (byte: number) =>
    media.saveAssetCache({ buffer: new Uint8Array([byte]), hash: '', extension: 'png' });
  const write = vi.spyOn(IDBObjectStore.prototype, 'put');
  const refuse = () => {
    throw new DOMException('', 'QuotaExceededError');
  };
  // Only the first write is refused. The save then evicts `cached`, which is in no queue, and its
  // second try fits.
  write.mockImplementationOnce(refuse);
  const first = await save(1);
  expect([first.success, await store.hasBlob('cached'), await store.pendingCount()]).toEqual([
    true,
    false,
    1,
  ]);
  // Now each write is refused, so neither the bytes nor a row in the queue can be kept, and the
  // save has to upload at once.
  write.mockImplementation(refuse);
  expect(await save(2)).toMatchObject({ success: true });
  write.mockRestore();
  // The one `putObject` belongs to the second medium, the one waiting row to the first.
  expect([cos.putObject.mock.calls.length, await store.pendingCount()]).toEqual([1, 1]);
});

test('two tabs send each medium once', async () => {
  const { store, cos, queue, put } = await setUp();
  // Stands for the second tab: its queue works on the first one's store and cloud. The store that
  // this `setUp` opens for itself goes unused.
  const other = await setUp({ store, cos });
  await put('a');
  await queue.enqueue(mediumNamed('a'));
  await Promise.all([queue.drainOnce(), other.queue.drainOnce()]);
  expect(cos.putObject).toHaveBeenCalledOnce();
});

// The queue works for account 8 while the credential's prefix is that of account 7. Row 7 has the
// wrong owner and row 8 the wrong credential, so neither is sent and both go on waiting.
test('nothing is uploaded for another account, or with its credential', async () => {
  const { store, cos, queue, put } = await setUp({ owner: () => '8' });
  for (const owner of ['7', '8']) {
    await put(owner);
    await store.enqueueUpload({ ...mediumNamed(owner), owner });
  }
  expect(await queue.drainOnce()).toBe(0);
  expect(cos.putObject).not.toHaveBeenCalled();
  expect(await store.pendingCount()).toBe(2);
});

test('bytes that wait for one account are uploaded for the next one too, and go on waiting for the first', async () => {
  const { store, cos, queue, put } = await setUp();
  await put('a');
  // The row of account 8 is put off by an hour, so the drain at time 0 has only the row of account
  // 7 to send. The same hash thus has one row for each account.
  await store.enqueueUpload({ ...mediumNamed('a'), owner: '8' });
  await store.markFailed('a', 0, 3_600_000);
  await queue.enqueue(mediumNamed('a'));
  await queue.drainOnce();
  expect(cos.putObject).toHaveBeenCalledOnce();
  expect([await store.pendingCount('7'), await store.pendingCount('8')]).toEqual([0, 1]);
});

test('an upload whose next try was set while the clock was ahead is due', async () => {
  const { store } = await setUp();
  await store.enqueueUpload({ ...mediumNamed('a'), owner: '7' });
  await store.markFailed('a', 1000);
  // One millisecond after the failure the row is still waiting.
  expect(await store.nextUploads(1, 1001, '7')).toEqual([]);
  // This failure is dated a day ahead of the time asked about. A next try that far off counts as
  // due, or a clock set back would hold the upload for a day.
  await store.markFailed('a', 1000 + 86_400_000);
  expect(await store.nextUploads(1, 1001, '7')).toHaveLength(1);
});

test('bytes are saved once under their hash; a cloud-only video streams, and other media are fetched', async () => {
  const { store, queue } = await setUp();
  const [film, song, lost] = ['a', 'b', 'c'].map(digit => digit.repeat(64)) as [string, string, string];
  const cos = {
    // Hands the key back as the address, so that the test sees which key was signed.
    signedGetUrl: async (url: string) => ({ url, expiresAt: 1 }),
    getObject: async () => new Blob(['la']),
  };
  const fetchMediaKeys = async () => ({
    [film]: { key: 'film', ext: 'mp4' },
    [song]: { key: 'song', ext: 'mp3' },
  });
  const media = createWebMediaFacet(
    async () => ({ store, queue, cos, fetchMediaKeys }) as unknown as WebMediaContext,
  );

  const picture = { buffer: new Uint8Array([1]), hash: '', extension: 'PNG' };
  const saved = await media.saveAssetCache(picture);
  // The second save of the same bytes gives the same path, and `PNG` is read as `png`.
  expect(await media.saveAssetCache(picture)).toEqual({ ...saved, mimeType: 'image/png' });
  const path = saved.success ? saved.path : '';
  // The medium still waits for its upload, so deleting leaves the bytes in place. One row waits
  // after two saves.
  await media.deleteAssetFile(path);
  expect([await store.pendingCount(), await media.statAssetFile(path)]).toEqual([
    1,
    { success: true, size: 1 },
  ]);
  expect(await media.findFileByHash('cloud', 'images', path)).toEqual({ success: true, path });
  // These are the first bytes of a JPEG, and they outweigh the extension `png`.
  const jpeg = { buffer: Uint8Array.of(0xff, 0xd8, 0xff), hash: '', extension: 'png' };
  expect(await media.saveAssetCache(jpeg)).toMatchObject({ mimeType: 'image/jpeg' });

  expect(await media.resolveAssetStream(`asset://${film}`)).toMatchObject({ kind: 'remote', url: 'film' });
  expect(await media.readAssetBlob(`asset://${song}.mp3`)).toMatchObject({ mimeType: 'audio/mpeg' });
  // Streaming the film stored nothing, while reading the song put it into the store.
  expect(await Promise.all([film, song].map(store.hasBlob))).toEqual([false, true]);
  // A bare hash is a valid reference. This one is neither in the store nor among the cloud's keys.
  expect(await media.readAssetBlob(lost)).toEqual({ success: false, error: 'MEDIA_NOT_SYNCED' });
  expect(await media.readAssetBlob('asset:///a.png')).toMatchObject({
    error: 'INVALID_ASSET_REF:asset:///a.png',
  });
});

test('lookups of one moment share requests, and fail only with their own', async () => {
  const sizes: number[] = [];
  const lookUp = batchMediaKeyLookups(async hashes => {
    // `push` returns the new length, so the third request is the one that throws.
    if (sizes.push(hashes.length) === 3) throw new Error('no');
    return { 0: { key: 'k', ext: 'png' } };
  });
  const calls = await Promise.allSettled(Array.from({ length: 450 }, (_, at) => lookUp([String(at)])));
  // 450 lookups of one hash each make two requests of 200 and one of 50. Lookup 449 falls into the
  // last, which fails, and lookup 0 is untouched by that.
  expect(sizes).toEqual([200, 200, 50]);
  expect([calls[0], calls[449]]).toMatchObject([{ value: { 0: { key: 'k' } } }, { status: 'rejected' }]);
});

test('a read that stalls ends', async () => {
  // One byte arrives and the body never closes, so only the reader's own time limit can end this.
  const stalling = async () =>
    new Response(new ReadableStream({ start: body => body.enqueue(new Uint8Array(1)) }));
  await expect(readObject('', 20, stalling)).rejects.toMatchObject({ code: 'COS_READ_TIMEOUT' });
});

test('a browser gets all of many files, stored ones and others: never more than ten in a second', async () => {
  const times: number[] = [];
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click');
  // Notes the time of a click in place of a real download.
  click.mockImplementation(() => void times.push(performance.now()));
  const { store, put } = await setUp();
  const hash = 'a'.repeat(64);
  await put(hash);
  const media = createWebMediaFacet(async () => ({ store }) as unknown as WebMediaContext);
  for (let count = 0; count < 6; count++) {
    expect(await media.downloadAsset({ url: `asset://${hash}.png` })).toEqual({ success: true });
    await downloadBlob(new Blob(['x']), 'x.txt');
  }
  click.mockRestore();
  expect(times).toHaveLength(12);
  // Compares each click with the tenth before it. The first ten have none and pass by `-Infinity`,
  // so clicks 11 and 12 decide. Stored files and plain blobs alternate, which shows that both
  // share one limit.
  expect(times.every((time, at) => time - (times[at - 10] ?? -Infinity) > 1000)).toBe(true);
});
