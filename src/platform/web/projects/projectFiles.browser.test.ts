/*
 * Runs the project files on a real browser database against a small cloud made of a stubbed
 * `fetch` and a map of objects. The stub holds one project's revision and body key and refuses a
 * write that builds on another revision. The tests save and read through tabs and browsers from
 * `setUp`, then check the answers and, through `asked`, which requests were made.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openWebMediaStore } from '../media/mediaStore';
import { createWebProjectFiles } from './projectFiles';

// Other tests may have left a login in this browser.
beforeEach(() => localStorage.clear());
// Removes the stubbed `fetch`, so that no test reaches the cloud of the one before.
afterEach(() => vi.unstubAllGlobals());

/** A cloud with one project, and a browser whose every `newTab` has a memory of its own. */
async function setUp({ canPrepare = true } = {}) {
  const objects = new Map<string, Blob>();
  const asked: string[] = [];
  const line = { losesAnswer: false };
  let view = { rev: 0, bodyKey: '' };
  vi.stubGlobal('fetch', async (path: string, { method, body }: RequestInit) => {
    const step = /prepare|commit/.exec(path)?.[0] ?? String(method);
    asked.push(step);
    const { key, baseRev } = JSON.parse(String(body ?? '{}'));
    if (step === 'prepare') {
      const data = { key: crypto.randomUUID(), maxBytes: 1000 };
      // Only the status tells the two cases apart; the body claims success in both.
      return Response.json({ success: true, data }, { status: canPrepare ? 200 : 404 });
    }
    // `prepare` has returned above, so a stale revision is first refused at the commit or the
    // whole `PUT`. The current revision in the answer is what the conflict reports as `cloudRev`.
    if (step !== 'GET' && baseRev !== view.rev) return Response.json({ rev: view.rev }, { status: 409 });
    if (step !== 'GET') view = { rev: view.rev + 1, bodyKey: key };
    // Comes after `view` has moved on, so the commit has taken effect although the page sees a
    // network error.
    if (step === 'commit' && line.losesAnswer) throw new TypeError('Failed to fetch');
    return Response.json({ success: true, data: view });
  });
  const cos = {
    putObject: vi.fn(async (key: string, body: Blob) => void objects.set(key, body)),
    getObject: async (key: string) => objects.get(key) ?? new Blob(),
    invalidate() {},
  };
  const queue = {
    pauseWhile: <Result>(task: () => Promise<Result>) => task(),
    reportMissing: async () => {},
  };
  async function newBrowser() {
    // A random name gives each browser its own database. Tabs of one browser share this store but
    // not their maps, so a new tab knows only what was stored, as after a reload.
    const store = await openWebMediaStore(crypto.randomUUID());
    return function newTab() {
      const files = createWebProjectFiles({ store, cos, queue });
      const place = { projectId: 'p', rootPath: '' };
      return {
        save: (project: object) =>
          files.saveProjectFile({ ...place, content: new TextEncoder().encode(JSON.stringify(project)) }),
        read: () => files.readProjectFile({ ...place, adoptRev: true, writable: true }),
      };
    };
  }
  return { asked, cos, line, newBrowser, newTab: await newBrowser() };
}

test('an unchanged project is not sent again, also after a reload; an old version overwrites nothing', async () => {
  const { asked, newTab, newBrowser } = await setUp();
  const tab = newTab();
  await tab.save({ projectName: '雨', timestamp: 1 });
  await newTab().save({ timestamp: 2, projectName: '雨' });
  // The second save differs only in its timestamp and field order, so its digest equals the stored
  // summary at revision 1. There is no `GET` either, since the first save cleared its noted
  // commit.
  expect(asked).toEqual(['prepare', 'commit']);

  const elsewhere = (await newBrowser())();
  expect(await elsewhere.read()).toEqual({ success: true, data: '{"projectName":"雨","timestamp":1}' });
  await elsewhere.save({ projectName: '雪' });
  // `tab` still builds on revision 1, while the other browser has moved the cloud to 2.
  await expect(tab.save({ projectName: '风' })).rejects.toMatchObject({ code: 'REV_CONFLICT', cloudRev: 2 });
});

test('two saves at a time are no conflict: the later builds on the earlier', async () => {
  const { newTab } = await setUp();
  const tab = newTab();
  // The first save goes from revision 0 to 1 and the second from 1 to 2. Without the queue both
  // would commit on 0, and one would be refused.
  await Promise.all([tab.save({ projectName: '一' }), tab.save({ projectName: '二' })]);
  expect(await tab.read()).toEqual({ success: true, data: '{"projectName":"二"}' });
});

test.each([
  [false, { value: { success: true } }],
  [true, { reason: { code: 'REV_CONFLICT' } }],
])('a save after a lost answer and a reload (saved elsewhere since: %s)', async (isOvertaken, outcome) => {
  const { line, newTab, newBrowser } = await setUp();
  line.losesAnswer = true;
  expect(await newTab().save({ projectName: '一' })).toMatchObject({ success: false });
  line.losesAnswer = false;
  if (isOvertaken) {
    const elsewhere = (await newBrowser())();
    await elsewhere.read();
    await elsewhere.save({ projectName: '别处' });
  }
  // `allSettled` lets one table cover both ends. Not overtaken, the new tab finds its own key in
  // the cloud and builds on revision 1; overtaken, it finds a foreign key, stays on 0 and is
  // refused.
  expect(await Promise.allSettled([newTab().save({ projectName: '二' })])).toMatchObject([outcome]);
});

test('a body that is too large or cannot be written is a failure, and is not taken for saved', async () => {
  const { cos, newTab } = await setUp();
  const tab = newTab();
  // The values must be random because bodies travel compressed: 200 UUIDs of 122 random bits hold
  // about 3050 bytes, well over the 1000 that `prepare` allows.
  const noise = Array.from({ length: 200 }, () => crypto.randomUUID());
  expect(await tab.save({ noise })).toMatchObject({ error: expect.stringContaining('超过上限') });
  cos.putObject.mockRejectedValueOnce(new Error('一')).mockRejectedValueOnce(new Error('二'));
  // The text ends in the second message, which shows that a failed upload is tried again.
  expect(await tab.save({})).toEqual({ success: false, error: '云端保存项目失败：上传项目本体失败：二' });
  await tab.save({});
  expect(await tab.read()).toEqual({ success: true, data: '{}' });
});

test('a back end without the prepare step gets whole projects', async () => {
  const { asked, newTab } = await setUp({ canPrepare: false });
  const tab = newTab();
  for (const projectName of ['一', '二']) await tab.save({ projectName });
  // The first 404 is remembered, so the second save goes straight to `PUT`.
  expect(asked).toEqual(['prepare', 'PUT', 'PUT']);
});
