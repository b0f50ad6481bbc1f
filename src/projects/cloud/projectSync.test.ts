/*
 * Plays two devices against one simulated cloud, to show that no order of saves, pushes, pulls,
 * lost answers and renames loses a version in the cases tried. Most tests start from a project
 * that both devices hold at revision 1, then let them drift apart and compare texts, badges and
 * the number of pushes. Timers are driven by hand, so retries and waits pass without real delay.
 */
import { node } from '@tests/builders/canvas';
import { answering, createCloud, createDevice, id } from '@tests/builders/syncDevices';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { wait } from '@/common/async';
import { buildProjectsIndex } from '@/storage/projects/projectsIndex';
import { failure } from './records';

const medium = `asset://${'a'.repeat(64)}`;

/** Both hold "v1". */
async function twoDevices() {
  const cloud = createCloud();
  const [a, b] = [createDevice(cloud), createDevice(cloud)];
  await a.save('v1');
  // The answer 'cancel' is never used here: the cloud has no such project yet, and the second
  // device has nothing that could be overwritten. Setting up therefore costs exactly one push,
  // which later counts include.
  await a.sync.syncToCloud(id, answering('cancel'));
  await b.sync.download({ id, name: '片' }, answering('cancel'));
  const pushOnA = async (text: string, image?: string) => {
    await a.save(text, image);
    await a.sync.flush(1000);
  };
  return { cloud, a, b, pushOnA };
}

async function pass(ms: number, device: ReturnType<typeof createDevice>, status: object | undefined) {
  await vi.advanceTimersByTimeAsync(ms);
  // While timers are faked, each check of `waitFor` also moves them on by its interval, here 1 ms,
  // so follow-up work that sets short timers can finish.
  await vi.waitFor(() => expect(device.status()).toEqual(status), { interval: 1, timeout: 10_000 });
}

// The clock itself isn't faked: `Date.now()` goes on, and saves get real times.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => void vi.useRealTimers());

test('a save that changes nothing is neither pushed nor a conflict', async () => {
  const { cloud, b, pushOnA } = await twoDevices();
  await b.save('v1');
  await b.sync.flush(1000);
  // The one push is that of the setup.
  expect(cloud.push).toHaveBeenCalledTimes(1);
  await pushOnA('v2');
  // The save time is new but the content is still that of the last sync, so the cloud's version
  // comes in without a question.
  await b.save('v1');
  await b.sync.beforeOpen(id, true);
  expect(b.choose).not.toHaveBeenCalled();
  expect(b.texts()).toEqual(['v2']);
});

// Columns are the answer, whether copies are impossible, the texts left on the device and its
// badge. Where no copy can be made, 'reload' and 'fork' end like 'defer': the own text stays, and
// so does the conflict.
test.each([
  ['reload', false, ['theirs', 'mine'], 'synced'],
  ['fork', false, ['theirs', 'mine'], 'synced'],
  ['defer', false, ['mine'], 'conflict'],
  ['reload', true, ['mine'], 'conflict'],
  ['fork', true, ['mine'], 'conflict'],
] as const)(
  'the answer %s (no room for a copy: %s) keeps both versions',
  async (choice, isFull, texts, status) => {
    const { cloud, b, pushOnA } = await twoDevices();
    await pushOnA('theirs');
    await b.save('mine');
    Object.assign(b, { choice, isFull });
    await b.sync.beforeOpen(id, true);
    await b.sync.flush(1000);
    expect([b.texts(), b.status()]).toEqual([texts, { status }]);
    // The flush before this must not have pushed "mine" over the other version.
    expect(cloud.views.get(id)?.bodyKey).toContain('theirs');
  },
);

test('what is saved while the question is open stays, and goes into the copy; no save comes after the answer', async () => {
  const { b, pushOnA } = await twoDevices();
  await pushOnA('theirs');
  await b.save('mine');
  const isHeld: boolean[] = [];
  b.choose.mockImplementation(async () => {
    // The project isn't held while the user thinks, so saving goes on; the first entry of `isHeld`
    // is false for that reason.
    isHeld.push(b.sync.isBusy(id));
    await b.save('paid');
    await b.sync.flush(1000);
    return 'reload';
  });
  // By the time of this message the answer is in and the project is held, which gives the second
  // entry, true.
  b.toast.info.mockImplementation(() => isHeld.push(b.sync.isBusy(id)));
  await b.sync.beforeOpen(id, true);
  // The copy has "paid", not the "mine" that was there when the question came up.
  expect([b.texts(), isHeld]).toEqual([
    ['theirs', 'paid'],
    [false, true],
  ]);
});

test('a result that arrives while the cloud version loads is in the copy', async () => {
  const { cloud, b, pushOnA } = await twoDevices();
  await pushOnA('theirs');
  await b.save('mine');
  Object.assign(b, { choice: 'reload', isOpen: true });
  const { readBody } = cloud.transport;
  cloud.transport.readBody = key => {
    // The canvas changes after the answer, during the download. The stored body still says "mine",
    // so "paid" can reach the copy only if the canvas is read after the loading.
    b.shown = { nodes: [node('paid')], connections: [], projectName: '片' };
    return readBody(key);
  };
  await b.sync.resolveDeferred(id);
  expect(b.texts()).toEqual(['theirs', 'paid']);
});

test.each(['reload', 'fork'] as const)('nothing reaches the canvas from its copy on: %s', async choice => {
  const { b, pushOnA } = await twoDevices();
  await pushOnA('theirs');
  await b.save('mine');
  Object.assign(b, { choice, isOpen: true });
  const covered: boolean[] = [];
  // Nothing is really written; each call notes whether the canvas was covered at that moment.
  vi.spyOn(b.local, 'write').mockImplementation(async () => void covered.push(b.isCovered));
  await b.sync.resolveDeferred(id);
  // Covered at the first write, and uncovered again at the end.
  expect([covered[0], b.isCovered]).toEqual([true, false]);
});

test('a cloud version that cannot be loaded leaves the conflict standing, and that is said', async () => {
  const { cloud, b, pushOnA } = await twoDevices();
  await pushOnA('theirs');
  await b.save('mine');
  Object.assign(b, { choice: 'reload', isOpen: true });
  cloud.transport.readBody = async () => failure('NETWORK_ERROR');
  await b.sync.resolveDeferred(id);
  // The copy was made before the loading failed, hence "mine" twice.
  expect([b.texts(), b.status()]).toEqual([['mine', 'mine'], { status: 'conflict' }]);
  expect(b.toast.success).not.toHaveBeenCalled();
});

test('a save that the list has lost with a killed browser is pushed', async () => {
  const { cloud, a } = await twoDevices();
  const forget = a.keepList();
  await a.save('v2');
  // The list goes back to what it was before the save, while the body remains "v2".
  forget();
  await a.sync.refreshAll(true);
  await pass(0, a, { status: 'synced' });
  await a.sync.refreshAll(true);
  // Revision 2 after two sweeps shows that the save was pushed once and not again.
  expect(cloud.views.get(id)).toMatchObject({ rev: 2, bodyKey: expect.stringContaining('v2') });
});

test('a project that another window has open only gets its badge', async () => {
  const { b, pushOnA } = await twoDevices();
  await pushOnA('v2');
  b.isLockedElsewhere = true;
  // False says that this window has no lock, so the newer version may not be written here.
  await b.sync.beforeOpen(id, false);
  await b.sync.refreshAll(true);
  await pass(0, b, { status: 'cloudNewer' });
  expect(b.texts()).toEqual(['v1']);
  b.isLockedElsewhere = false;
  // With the lock free again, the next sweep fetches the version by itself.
  await b.sync.refreshAll(true);
  await pass(0, b, { status: 'synced' });
  expect(b.texts()).toEqual(['v2']);
});

test('a version with missing media replaces a whole one only when it is opened, and nobody’s work needs a copy', async () => {
  const { b, pushOnA } = await twoDevices();
  // The commit names a medium that hasn't reached the cloud yet.
  await pushOnA('v2', medium);
  await b.sync.refreshAll(true);
  await vi.waitFor(() => expect(b.sync.isBusy(id)).toBe(false), 10_000);
  await pass(0, b, { status: 'cloudNewer' });
  // The background pull has ended and left the whole version in place.
  expect(b.texts()).toEqual(['v1']);
  await b.sync.beforeOpen(id, true);
  // One text, not two: this device had no changes of its own that would need a copy.
  expect(b.texts()).toEqual(['v2']);
});

test('media that are given up are told of', async () => {
  const { a, pushOnA } = await twoDevices();
  await pushOnA('v2', medium);
  // The project itself is committed, but its one medium is still on the way.
  expect(a.status()).toEqual({ status: 'uploading', count: 1 });
  await pass(15_000, a, { status: 'failed', error: 'MEDIA_UPLOAD_FAILED' });
  expect(a.toast.warning).toHaveBeenCalledWith('1 个项目有素材没能上传，其他设备看不到这些素材');
});

// A network error and a first OBJECT_MISSING are overcome by trying again. A second OBJECT_MISSING
// or a body that is too large ends in failure, and a missing identity leaves no badge.
test.each([
  [[failure('NETWORK_ERROR')], { status: 'synced' }],
  [[failure('OBJECT_MISSING', 400)], { status: 'synced' }],
  [
    [failure('OBJECT_MISSING', 400), failure('OBJECT_MISSING', 400)],
    { status: 'failed', error: 'OBJECT_MISSING' },
  ],
  [[failure('PROJECT_BODY_TOO_LARGE', 413)], { status: 'failed', error: 'PROJECT_BODY_TOO_LARGE' }],
  [[failure('NO_IDENTITY')], undefined],
])('after the refusals %j the badge is %j', async (refusals, status) => {
  const { cloud, a, pushOnA } = await twoDevices();
  cloud.refusals.push(...refusals);
  await pushOnA('v2');
  await pass(5000, a, status);
});

test.each(['its next push', 'an open'])(
  'a commit whose answer is lost is no conflict at %s',
  async moment => {
    const { cloud, a, pushOnA } = await twoDevices();
    // Unlike a refusal, a loss lets the commit take effect: the cloud moves to revision 2 while
    // the device still believes in 1.
    cloud.losses.push(failure('NETWORK_ERROR'));
    await pushOnA('v2');
    // With a further save the device looks changed on both sides, which would be a conflict if it
    // didn't recognise its own push.
    await a.save('v3');
    if (moment === 'an open') await a.sync.beforeOpen(id, true);
    await pass(10_000, a, { status: 'synced' });
    expect(a.choose).not.toHaveBeenCalled();
    expect(cloud.views.get(id)?.bodyKey).toContain('v3');
  },
);

test("after a lost answer another device's version is still not written over", async () => {
  const { cloud, a, b, pushOnA } = await twoDevices();
  cloud.losses.push(failure('NETWORK_ERROR'));
  await pushOnA('v2');
  // The other device takes over "v2" and builds "theirs" on it, so the cloud is now ahead by more
  // than the lost push.
  await b.sync.beforeOpen(id, true);
  await b.save('theirs');
  await b.sync.flush(1000);
  await pass(5000, a, { status: 'conflict' });
  expect(cloud.views.get(id)?.bodyKey).toContain('theirs');
});

test('a new name reaches the other device, and the index before the studio closes', async () => {
  const { cloud, a, b } = await twoDevices();
  a.rename('定稿');
  await a.sync.flush(1000);
  // A rename travels in the index and needs no commit of the project; the one push is still that
  // of the setup.
  expect(cloud.push).toHaveBeenCalledTimes(1);
  await b.save('v2');
  await b.sync.refreshAll(true);
  expect(b.name()).toBe('定稿');
  await b.sync.flush(1000);
  // The second push is for "v2" alone. The adopted name doesn't count as a change that would call
  // for another.
  expect([cloud.push.mock.calls.length, b.status()]).toEqual([2, { status: 'synced' }]);
  expect(cloud.transport.putIndex).toHaveBeenLastCalledWith(
    expect.objectContaining({ projects: [expect.objectContaining({ name: '定稿' })] }),
  );
});

test('a chosen cover reaches the other device with the name, stays when that one saves, and is no conflict', async () => {
  const { cloud, a, b } = await twoDevices();
  const [cover, other] = [`asset://${'c'.repeat(64)}`, `asset://${'d'.repeat(64)}`];
  // The time set 1 ms ahead makes this entry later than the one that the other device has.
  a.local.upsert({ id, thumbnail: cover, coverPinned: true, metaAt: Date.now() + 1 });
  a.rename('定稿');
  await a.sync.flush(1000);
  expect(cloud.push).toHaveBeenCalledTimes(1);
  await b.sync.refreshAll(true);
  expect(b.local.entry(id)).toMatchObject({ name: '定稿', thumbnail: cover, coverPinned: true });
  await b.save('v2');
  await b.sync.flush(1000);
  // Chosen before the newer version was fetched.
  a.local.upsert({ id, thumbnail: other, coverPinned: true, metaAt: Date.now() + 2 });
  a.sync.onLocalSaved(id);
  await a.sync.beforeOpen(id, true);
  expect(a.choose).not.toHaveBeenCalled();
  // The body comes from the cloud, but the cover chosen later stays.
  expect([a.texts(), a.local.entry(id)?.thumbnail]).toEqual([['v2'], other]);
  await a.sync.flush(1000);
  await b.sync.refreshAll(true);
  expect(b.local.entry(id)?.thumbnail).toBe(other);
});

test('a version that a download overwrites stays as a copy, and nothing is overwritten without one', async () => {
  const { cloud, b } = await twoDevices();
  // Without a link the project still lies here under the same id, so the download has to ask.
  await b.sync.unlink(id);
  await b.save('two weeks of work');
  b.isFull = true;
  // There is no room for the copy, so the download fails before it writes.
  expect(await b.sync.download({ id, name: '片' }, answering('overwrite'))).toMatchObject({ ok: false });
  expect(b.texts()).toEqual(['two weeks of work']);
  b.isFull = false;
  // Whoever tries again over a bad line gets one copy.
  vi.spyOn(cloud.transport, 'readBody').mockResolvedValueOnce({ ok: false, status: 0, code: 'NETWORK' });
  await b.sync.download({ id, name: '片' }, answering('overwrite'));
  await b.sync.download({ id, name: '片' }, answering('overwrite'));
  // Two attempts, the first of them without a body from the cloud, leave a single copy.
  expect(b.texts()).toEqual(['v1', 'two weeks of work']);

  // What is listed here may have lost its body.
  await b.sync.unlink(id);
  // A listed project without a body has nothing to keep, so the missing copy doesn't stop the
  // download.
  vi.spyOn(b.local, 'load').mockResolvedValue(null);
  expect(await b.sync.download({ id, name: '片' }, answering('overwrite'))).toMatchObject({ ok: true });
});

test('a project that lies in the recycle bin here can be downloaded from the cloud, as a copy', async () => {
  const { b } = await twoDevices();
  const place = async () => (await b.sync.listCloud()) as { data?: object[] };
  expect((await place()).data).toMatchObject([{ label: '已在本机', bound: true, copyOnly: false }]);
  // The link is still there, but the recycle bin outweighs it: `bound` turns false and a copy is
  // the one way left.
  vi.spyOn(b.local, 'isTrashed').mockReturnValue(true);
  vi.spyOn(b.local, 'entry').mockReturnValue(undefined);
  expect((await place()).data).toMatchObject([{ label: '未下载', bound: false, copyOnly: true }]);
});

test('a save is sent also when the project was renamed on a computer whose clock is ahead', async () => {
  const { cloud, a, b } = await twoDevices();
  // Eight hours ahead: the other device adopts this `metaAt`, and its next save is earlier than
  // that by its own clock. The save must be sent nevertheless.
  a.local.upsert({ id, name: '定稿', metaAt: Date.now() + 8 * 3_600_000 });
  a.sync.onLocalSaved(id);
  await a.sync.flush(1000);
  await b.sync.refreshAll(true);
  await b.save('v2');
  await b.sync.flush(1000);
  expect(cloud.views.get(id)?.bodyKey).toContain('v2');
});

test('a name that the browser edition gave stays, also when a device that knows the old one saves', async () => {
  const { cloud, a, b } = await twoDevices();
  // `metaAt` alone makes this name the latest; `lastModified` is as old as can be.
  const renamed = { id, name: '雨夜', metaAt: Date.now() + 5, lastModified: 1, nodeCount: 1, systemId: '' };
  await cloud.transport.putIndex(buildProjectsIndex([renamed], [], []));
  await a.sync.refreshAll(true);
  await a.sync.flush(1000);
  // Adopting a name is no change of this device's own, so the number of pushes stays at 1.
  expect([a.name(), cloud.push.mock.calls.length]).toEqual(['雨夜', 1]);
  await b.save('v2');
  await b.sync.flush(1000);
  // The commit carries the old name that its device had. The index still has the new one, and both
  // devices end up with that.
  expect(cloud.views.get(id)?.name).toBe('片');
  await a.sync.beforeOpen(id, true);
  await b.sync.refreshAll(true);
  expect([a.texts(), a.name(), b.name()]).toEqual([['v2'], '雨夜', '雨夜']);
});

test('closing waits for an index that is being written', async () => {
  const { cloud, a } = await twoDevices();
  const { putIndex } = cloud.transport;
  const steps: string[] = [];
  cloud.transport.putIndex = async index => {
    steps.push('begun');
    await wait(60_000);
    steps.push('written');
    return putIndex(index);
  };
  a.rename('定稿');
  // Not awaited: this flush has a limit of 1 second, while the write takes 60.
  void a.sync.flush(1000);
  await vi.waitFor(() => expect(steps).toEqual(['begun']), { interval: 1, timeout: 10_000 });
  // The limit of 90 seconds leaves room for the write, so closing must come after it.
  const closing = a.sync.flush(90_000).then(() => steps.push('closed'));
  await vi.advanceTimersByTimeAsync(60_000);
  await closing;
  expect(steps).toEqual(['begun', 'written', 'closed']);
});

test('a sync that is stopped during a pull stays stopped', async () => {
  const { cloud, b, pushOnA } = await twoDevices();
  await pushOnA('v2');
  const { readBody } = cloud.transport;
  // The link goes while the body is being fetched, so the pull finishes for a project that is no
  // longer synced.
  cloud.transport.readBody = key => b.sync.unlink(id).then(() => readBody(key));
  await b.sync.beforeOpen(id, true);
  await b.sync.refreshAll(true);
  // Neither the end of the pull nor the sweep may bring a badge back.
  expect(b.status()).toBeUndefined();
});

test('a project whose cloud copy is gone stays as a local one', async () => {
  const { cloud, a, b, pushOnA } = await twoDevices();
  cloud.views.clear();
  // This device learns of the loss through its push, the other through the sweep. Both drop the
  // badge and keep their text.
  await pushOnA('v2');
  await b.sync.refreshAll(true);
  expect([a.status(), a.texts(), b.status(), b.texts()]).toEqual([undefined, ['v2'], undefined, ['v1']]);
});

test('overwriting the cloud keeps its version here first', async () => {
  const { cloud, b } = await twoDevices();
  await b.sync.unlink(id);
  await b.save('mine');
  await b.sync.syncToCloud(id, answering('overwrite'));
  // The cloud's "v1" comes in as a project of its own beside "mine".
  expect(b.texts()).toEqual(['mine', 'v1']);
  // The push builds on the backed-up revision 1 and makes it 2.
  expect(cloud.views.get(id)).toMatchObject({ rev: 2, bodyKey: expect.stringContaining('mine') });
});
