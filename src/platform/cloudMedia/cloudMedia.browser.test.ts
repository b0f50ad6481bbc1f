/*
 * Runs the cloud media of the desktop edition against a real IndexedDB, with the host's calls
 * mocked and the clock, the account and the file's size held in a `state` object that tests
 * change. Setup queues one file, so each test begins with the upload of h1 waiting for account 7.
 * Tests then drain the queue by hand, one upload at a time, and look at the stored rows and the
 * number of calls.
 */
import { expect, test, vi } from 'vitest';
import { type CloudMediaApi, createCloudMedia } from './cloudMedia';
import { openSyncDb } from './syncDb';

const refusal = (code: string) => ({ success: false, code, error: code });

/** One file, whose hash is its size. */
async function setUp() {
  // A random name gives each test a database of its own.
  const rows = await openSyncDb(crypto.randomUUID());
  // `renewToken` does nothing until createCloudMedia hands over its listener; calling it then
  // plays the arrival of a new token.
  const state = { account: '7', now: 0, size: 1, renewToken() {} };
  const upload = vi.fn(async (_: { identity: { apiId: string } }): Promise<object> => ({ success: true }));
  const api = {
    cloudMediaUpload: upload,
    statAssetFile: async () => ({ success: true, size: state.size }),
    cloudMediaHash: async () => ({ success: true, hash: `h${state.size}`, size: state.size, ext: 'png' }),
    cloudMediaLocate: async () => ({ success: true, filePath: null }),
  } as unknown as CloudMediaApi;
  const onQuotaExceeded = vi.fn();
  const media = createCloudMedia({
    api,
    db: async () => rows,
    identity: () => ({ apiId: state.account, authToken: 'token', identitySource: 'key' }),
    now: () => state.now,
    recoverIdentity: async () => true,
    onTokenUpdated(listener) {
      state.renewToken = listener;
      return () => {};
    },
    onQuotaExceeded,
  });
  const queue = () => media.ensureUploaded({ source: { kind: 'localFile', path: '/a.png' } });
  await queue();
  return { rows, state, upload, onQuotaExceeded, media, queue };
}

test('an upload backs off, rests at a full quota, and is not sent again once it is there', async () => {
  const { rows, state, upload, onQuotaExceeded, media, queue } = await setUp();
  const waits: number[] = [];
  const soon: number[] = [];
  for (const code of ['NETWORK_ERROR', 'QUOTA_EXCEEDED', 'QUOTA_EXCEEDED', 'COS_503']) {
    upload.mockResolvedValueOnce(refusal(code));
    // The second drain of each round finds nothing, because the refusal has moved the row's next
    // try into the future.
    expect([await media.drainOnce(), await media.drainOnce()]).toEqual([1, 0]);
    const nextAt = (await rows.getUpload('7', 'h1'))?.nextAt ?? 0;
    waits.push(nextAt - state.now);
    soon.push(await media.pendingCount('7', state.now + 60_000));
    state.now = nextAt;
  }
  // The full quota rests for an hour and leaves the back-off as it was: the wait after the network
  // error is 2000, and the next ordinary failure doubles it to 4000. Within a minute only those
  // two are due, hence 1, 0, 0, 1.
  expect(waits).toEqual([2000, 3_600_000, 3_600_000, 4000]);
  expect(soon).toEqual([1, 0, 0, 1]);
  expect(onQuotaExceeded).toHaveBeenCalledOnce();

  await media.drainOnce();
  // Queueing the same file again finds its uploaded row and leaves it alone, so nothing is
  // pending.
  await queue();
  expect([await media.isInCloud('h1'), await media.pendingCount('7')]).toEqual([true, 0]);
});

test.each([
  ['ENOENT', 'FILE_MISSING', null, true],
  ['HASH_MISMATCH', 'HASH_MISMATCH', null, true],
  ['HTTP_413', 'FILE_TOO_LARGE', '/a.png', false],
])('an upload is given up after %s', async (code, reason, path, getsAnotherChance) => {
  const { upload, media } = await setUp();
  upload.mockResolvedValueOnce(refusal(code));
  await media.drainOnce();
  // The file that is too large is still whole on the disk, so it can be located, while a missing
  // or altered one can't stand for its hash.
  expect([await media.uploadFailed('h1'), await media.locate('h1')]).toEqual([reason, path]);
  await media.requeue([{ hash: 'h1' }]);
  await media.drainOnce();
  expect(await media.isInCloud('h1')).toBe(getsAnotherChance);
});

test('a file that has changed is hashed anew, and no longer stands for its old bytes', async () => {
  const { state, media, queue } = await setUp();
  state.size = 2;
  expect(await media.locate('h1')).toBeNull();
  expect(await queue()).toEqual({ hash: 'h2', ext: 'png' });
});

test('a login that is refused twice pauses the uploads until there is a new token', async () => {
  const { state, upload, media } = await setUp();
  upload.mockResolvedValue(refusal('INTROSPECT_REJECTED'));
  // The two calls both belong to the first drain: one with the old token and one after the
  // recovery. The second drain sends nothing. Array elements are evaluated in order, so the count
  // is read last.
  expect([await media.drainOnce(), await media.drainOnce(), upload.mock.calls.length]).toEqual([1, 0, 2]);
  state.renewToken();
  expect(await media.drainOnce()).toBe(1);
});

test("the next account is sent none of the last one's media, and is not paused by its refusal", async () => {
  const { state, upload, media, queue } = await setUp();
  upload.mockImplementationOnce(async () => {
    state.account = '8';
    return refusal('INTROSPECT_REJECTED');
  });
  // The account changes while the upload is under way. There is one call, since the refused upload
  // isn't repeated in the new account's name, and account 8 has nothing queued yet.
  expect([await media.drainOnce(), await media.drainOnce(), upload.mock.calls.length]).toEqual([1, 0, 1]);
  await queue();
  await media.drainOnce();
  // The row of account 7 still waits for its owner.
  expect([await media.isInCloud('h1'), await media.pendingCount('7')]).toEqual([true, 1]);
});
