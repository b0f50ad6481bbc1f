/*
 * Runs the collector on real files in a temporary folder that is removed after each test. `setUp`
 * writes one image that a project names and one that nothing names, adds the test's own files, and
 * returns helpers that plan, sweep and look at what is left. The collector gets a clock that runs
 * ahead, so that files written a moment ago are old enough to be collected.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { hostname, tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { toAssetUrl } from '@/common/assetUrl';
import { createHostStorage } from '../hostStorage';
import type { MediaPlaces } from '../mediaReferences';
import { createMediaGc } from './mediaGc';

const hash = 'a'.repeat(64);
/**
 * The space and the percent sign check that a path survives being written as an address and read
 * back.
 */
const [used, unused, sound] = [
  'images/1735200000000-a 1%.png',
  'images/1735200000001-b.png',
  'audio/1735200000002-c.mp3',
];

function setUp(files: Record<string, unknown> = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'tavrel-gc-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const at = (name: string) => join(folder, 'root', name);
  function write(name: string, content: unknown = name) {
    mkdirSync(dirname(at(name)), { recursive: true });
    writeFileSync(at(name), typeof content === 'string' ? content : JSON.stringify(content));
  }
  // Names are relative to the root, so `../cache/x` lands in the cache folder beside it. The
  // test's files come last and can replace the two defaults.
  for (const [name, content] of Object.entries({ [used]: 'u', [unused]: 'x', ...files }))
    write(name, content);
  // Written under an earlier root, inside a text that holds JSON.
  write('projects/p.json', { nodes: [{ overlay: JSON.stringify([toAssetUrl(`/old/root/${used}`)]) }] });
  // An hour ahead is well past the ten minutes for which a new file is spared. Each call of `now`
  // adds one second.
  let time = Date.now() + 3_600_000;
  const places: MediaPlaces = {
    platform: process.platform,
    rootPath: at(''),
    cacheDir: join(folder, 'cache'),
  };
  const gc = createMediaGc({
    places: () => places,
    // A file named `unplugged` in the root makes its disk count as away, as does a root that
    // doesn't exist.
    presenceOf: async root => (existsSync(at('unplugged')) || !existsSync(root) ? 'away' : 'there'),
    paths: { userData: join(folder, 'Tavrel'), documents: folder, browserProfile: join(folder, 'browser') },
    hasWindow: false,
    getInstallId: async () => 'own',
    version: '1',
    now: () => (time += 1000),
  });
  // The sweep gets no references of its own here and falls back on those stored with the plan.
  const collect = async (refs: string[] = [], scope?: string[]) =>
    gc.sweep((await gc.plan(refs, scope)).token);
  const there = (...names: string[]) => names.map(name => existsSync(at(name)));
  return { gc, at, write, collect, there, places };
}

test('only what nothing names goes, with its sidecar; what comes back stays until something has named it', async () => {
  const cached = `../cache/${hash}.png`;
  const all = [
    used,
    `assets/${hash}.webp`,
    cached,
    unused,
    sound,
    `${sound}.json`,
    `../cache/${'b'.repeat(64)}.mp4`,
  ];
  // `.DS_Store` must not make the images folder count as mixed.
  const { gc, collect, there, at, write } = setUp(
    Object.fromEntries([...all, 'images/.DS_Store'].map(name => [name, name])),
  );
  // This isn't JSON, and would block the plan if it were read as a project.
  write('projects/._p.json', 'a note of macOS');
  // The four are the unused image, the sound, its sidecar and the second cached film. The cached
  // picture stays although the address has another extension position in the list: only its hash
  // has to match.
  expect(await collect([`asset://${hash}.png`])).toMatchObject({ moved: 4, failed: [] });
  expect(there(...all)).toEqual([true, true, true, false, false, false, false]);
  expect(await gc.restore('all')).toEqual({ restored: 4, skipped: 0, failed: 0 });
  expect([there(...all).every(Boolean), await gc.list()]).toEqual([true, []]);
  // The restored files are on the keep list now, so nothing is left to collect although nothing
  // names them.
  expect(await gc.plan([`asset://${hash}`])).toMatchObject({ files: 0 });
  // Naming the image takes it off the keep list. In the next plan, where nothing names it any
  // more, it is the one file to collect.
  expect(await gc.plan([`asset://${hash}`, at(unused)])).toMatchObject({ files: 0 });
  expect(await gc.plan([`asset://${hash}`])).toMatchObject({ files: 1 });
});

test('whoever asks for a file in the trash gets it back, with its sidecar, wherever the root lies now', async () => {
  const cached = `../cache/${'b'.repeat(64)}.mp4`;
  const { gc, collect, there, at } = setUp({ [sound]: '', [`${sound}.json`]: '', [cached]: 'film' });
  await collect();
  const storage = createHostStorage({ userData: at('../data'), install: at('../install') }, gc);
  await storage.setRoot(at(''));
  await storage.setRoot(at('../next'));
  // Both requests start before either has finished, and both must get the file. It returns to the
  // root from which it was taken, though the storage has moved on to another root and the address
  // names a third.
  const askTwice = [sound, sound].map(name => storage.findLocalFile(`asset:///elsewhere/${name}`));
  expect(await Promise.all(askTwice)).toEqual([at(sound), at(sound)]);
  expect(there(sound, `${sound}.json`, unused, cached)).toEqual([true, true, false, false]);
});

test('another browser’s list counts, and so does what was written while it was in use since then', async () => {
  const { gc, at, collect, there, write } = setUp({ [sound]: '' });
  expect(await gc.notePage('other')).toBe(true);
  // The other browser is known but has sent no list, so what it uses can't be seen and the plan
  // fails.
  await expect(collect()).rejects.toThrow('另一个浏览器');
  await gc.notePage('other', [at(sound)]);
  expect(await gc.plan([])).toMatchObject({ files: 1 });

  const film = 'videos/1735200000003-d.mp4';
  write(film);
  // `utimesSync` takes seconds. 3605 ahead is about five seconds after the point where the test's
  // clock began.
  const later = Date.now() / 1000 + 3605;
  utimesSync(at(film), later, later);
  await collect();
  expect(there(sound, film, unused)).toEqual([true, true, false]);
});

test('projects in a folder that was left count, and the cache stays while that can’t be read', async () => {
  const [cached, other] = ['a', 'b'].map(digit => `../cache/${digit.repeat(64)}.mp3`) as [string, string];
  const { gc, at, collect, there, write, places } = setUp({ [cached]: '', [other]: '' });
  write('../former/projects/q.json', [`asset://${hash}.mp3`]);
  // This folder doesn't exist, so it counts as away. Its projects might name anything in the
  // cache, which leaves only the unused image in the plan.
  places.uncopiedRoots = [at('../away/root')];
  expect(await gc.plan([])).toMatchObject({ files: 1, skippedDirs: [{ dir: 'cache', reason: 'shared' }] });
  // This root can be read, and its project names the first cached file. Only the second one goes.
  places.uncopiedRoots = [at('../former')];
  await collect();
  expect(there(cached, other, unused)).toEqual([true, false, false]);
});

test('what a killed host had begun to write goes, and holds up nothing', async () => {
  const begun = ['projects/p.json.tmp', 'videos/.film.mp4.1a2b3c4d.part'];
  const { gc, at, there } = setUp(Object.fromEntries(begun.map(name => [name, ''])));
  await expect(gc.plan([])).rejects.toThrow('正在写入');
  // A time of 0 makes both files old enough to count as abandoned, and the next plan removes them.
  for (const name of begun) utimesSync(at(name), 0, 0);
  expect(await gc.plan([])).toMatchObject({ files: 1 });
  expect(there(...begun)).toEqual([false, false]);
});

test('a folder with a file of the user’s own is left alone, and a scope takes nothing beside it', async () => {
  const { gc, at } = setUp({ 'images/holiday.jpg': '', [sound]: '', 'videos/1735200000003-d.mp4': '' });
  // `holiday.jpg` keeps the whole images folder out, the unused image included. The sound and the
  // video make two.
  expect(await gc.plan([])).toMatchObject({ files: 2, skippedDirs: [{ dir: 'images', reason: 'mixed' }] });
  // The scope names two files, but one lies in the folder that was left out.
  expect(await gc.plan([], [at(sound), at(unused)])).toMatchObject({ files: 1, scoped: true });
  // No list at all is an error, unlike an empty one.
  await expect(gc.plan(undefined)).rejects.toThrow('没有收到引用清单');
});

// Each row holds a file, its content and a part of the expected message. The two installation rows
// look for different parts of the same refusal. A folder in place of a record gives EISDIR, and a
// file in place of the records' folder gives ENOTDIR.
test.each([
  ['projects/q.json.tmp', '', '有项目文件正在写入（q.json.tmp），本次不清理'],
  ['projects/q.json', '{"nodes', '项目文件 q.json 无法读取，本次不清理'],
  [
    '../Tavrel/conversations/c.json',
    `${'['.repeat(50)}${']'.repeat(50)}`,
    '对话文件 c.json：引用数据嵌套过深，本次不清理',
  ],
  ['.installs/other.json', { installId: 'other', hostname: '工作站' }, '请为本机选择独立的文件夹。'],
  ['.installs/old.json', { installId: 'old', hostname: hostname() }, '.installs/old.json 后再试'],
  ['.installs/other.json/unreadable', '', 'EISDIR'],
  ['.installs', 'no folder', 'ENOTDIR'],
  ['.media-keep.json', '{', '保留清单'],
  ['unplugged', '', '磁盘没有连接'],
])('nothing is collected beside %s', async (name, content, reason) => {
  const { gc } = setUp({ [name]: content });
  // A refusal comes back as `blocked`, other failures as a rejection. Both count here.
  expect(
    await gc.plan([]).then(
      ({ blocked }) => blocked,
      ({ message }) => message,
    ),
  ).toContain(reason);
});

test('a sweep looks again, serves once, and waits for another one’s lock', async () => {
  const { gc, at, write } = setUp({ [sound]: '' });
  const { token } = await gc.plan([]);
  // This lock is as new as the test's clock, so it holds. The one below, with the time 1, is long
  // out of date.
  write('.trash/sweep.lock', { at: Date.now() + 3_600_000 });
  await expect(gc.sweep(token)).rejects.toThrow('另一个窗口正在清理');
  write('.trash/sweep.lock', { at: 1 });
  write(sound, 'longer now');
  // The plan held two files. The sound has another size now and the image is named by the new
  // references, so nothing moves, yet the token is used up.
  expect(await gc.sweep(token, [at(unused)])).toMatchObject({ batch: null, moved: 0 });
  await expect(gc.sweep(token)).rejects.toThrow('plan 已过期');
});

test('neither restoring nor purging overwrites a file or loses one that is named', async () => {
  const { gc, at, write, collect, there } = setUp({ [sound]: '' });
  await collect();
  write(unused, 'another');
  // The image is named and should return, but another file has taken its place. The batch stays
  // whole until that place is free.
  expect(await gc.purge('all', [at(unused)])).toMatchObject({ keptBatches: 1, files: 0 });
  expect(readFileSync(at(unused), 'utf8')).toBe('another');
  rmSync(at(unused));
  expect(await gc.purge('all', [at(unused)])).toMatchObject({ removedBatches: 1, files: 1, restored: 1 });
  expect(there(unused, sound)).toEqual([true, false]);
});

test('a manifest moves nothing out of the root, and another installation’s batch stays', async () => {
  const { gc, there } = setUp({
    '.trash/a/manifest.json': { schemaVersion: 1, entries: [{ rel: '../../projects/p.json' }, null] },
    '.trash/b/manifest.json': { schemaVersion: 1, installId: 'other', entries: [{ rel: sound }] },
  });
  // Both entries of batch `a` fail: one path leads out of the root, the other entry is null. Batch
  // `b` belongs to another installation and isn't counted.
  expect(await gc.restore('all')).toEqual({ restored: 0, skipped: 0, failed: 2 });
  expect(await gc.purge('all', [])).toMatchObject({ removedBatches: 0, keptBatches: 1 });
  expect(there('projects/p.json', '.trash/b')).toEqual([true, true]);
});
