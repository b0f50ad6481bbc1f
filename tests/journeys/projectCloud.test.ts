import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Sandbox, startSandbox } from '@sandbox/server';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { node } from '../builders/canvas';
import { textClip, track } from '../builders/cut';
import { chooseInCloudMenu, downloadProject, expectTexts, waitForBadge, waitForNewer } from './cloudSteps';
import { closeCut, cutWorkbench, fillCut, openCut, readCut } from './cutSteps';
import { freePort } from './freePort';
import { newFilm, newPicture } from './mediaFiles';
import {
  addText,
  button,
  clearFaults,
  goHome,
  logIn,
  nodeOnCanvas,
  openProject,
  openProjectWith,
  patience,
  projectItem,
  readDocument,
  sandboxRequests,
  setFault,
} from './steps';
import { openStudio, type Studio } from './studio';

const name = '海边';
let folder: string;
let services: { port: number; siteFile: string };
let sandbox: Sandbox;
let first: Studio;
let second: Studio;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tavrel-cloud-'));
  services = { port: await freePort(), siteFile: join(folder, 'site.json') };
  sandbox = await startSandbox(services);
  [first, second] = await Promise.all([openStudio(sandbox), openStudio(sandbox)]);
  for (const studio of [first, second]) await logIn(studio);
}, 120_000);

afterAll(async () => {
  await sandbox.stop();
  await rm(folder, { recursive: true, force: true, maxRetries: 3 });
});

const commits = async () =>
  (await sandboxRequests(first, '/api/storage/projects')).filter(({ path }) => path.endsWith('/commit'))
    .length;

async function expectMedia(studio: Studio) {
  const width = () =>
    nodeOnCanvas(studio, 'picture')
      .locator('img')
      .first()
      .evaluate((image: HTMLImageElement) => image.naturalWidth);
  await expect.poll(width, patience).toBeGreaterThan(0);
  const files = await studio.page.evaluate(() =>
    TavrelDeveloper?.document.nodes.flatMap(({ data }) => ('video' in data && data.video) || []),
  );
  expect(files).toEqual([expect.stringContaining(studio.folder)]);
  const bytes = await studio.page.evaluate(
    async url => (await (await fetch(url)).blob()).size,
    String(files?.[0]),
  );
  expect(bytes).toBeGreaterThan(1000);
}

/** The cut of the open project is the one with this title, and has its picture. */
async function expectCut(studio: Studio, title: string) {
  const { assets, tracks } = await readCut(await openCut(studio));
  expect(tracks.overlay).toMatchObject([{ elements: [{ id: title }] }]);
  expect(assets.map(({ id, size }) => [id, size > 100])).toContainEqual([title, true]);
  await closeCut(studio);
}

/** Leaves a change in the cloud, without waiting out the pause before its push. */
async function editAndPush(studio: Studio, text: string) {
  await addText(studio, `「${text}」`);
  await goHome(studio);
  const before = await commits();
  await chooseInCloudMenu(studio, name, '重试同步');
  await expect.poll(commits, patience).toBeGreaterThan(before);
  await waitForBadge(studio, name, '已同步');
}

test('a synced project comes to a second device with its media, and outlives a restart of everything', async () => {
  const [picture, film] = await Promise.all([newPicture(first, '浪'), newFilm(first, '船', { seconds: 1 })]);
  await openProjectWith(first, {
    name,
    nodes: [
      node('picture', { image: picture.url, status: 'success' }),
      node('film', { mode: 'VIDEO', video: film.url, status: 'success' }, { at: [600, 0] }),
    ],
  });
  // The canvas makes them when it shows the nodes, and they are media too.
  const hasThumbnails = async () =>
    (await readDocument(first)).nodes.every(({ data }) => 'thumbnail' in data);
  await expect.poll(hasThumbnails, patience).toBe(true);
  await goHome(first);
  await chooseInCloudMenu(first, name, '同步到云端');
  await waitForBadge(first, name, '已同步');

  await downloadProject(second, name);
  await sandbox.stop();
  sandbox = await startSandbox(services);
  await Promise.all([first.restart(), second.restart()]);
  for (const studio of [first, second]) {
    await waitForBadge(studio, name, '已同步');
    await openProject(studio, name);
    await expectMedia(studio);
  }
}, 180_000);

test('a save is pushed without its media, and "加载最新" asks nothing of a device without own edits', async () => {
  await addText(first, '「甲」');
  await expect.poll(commits, patience).toBe(1);
  const written = (await sandboxRequests(first)).filter(
    ({ method, path }) => method !== 'GET' && /media/.test(path),
  );
  expect(written).toEqual([]);

  await waitForNewer(second);
  await button(second, '加载最新').click();
  await expectTexts(second, ['甲']);
  await expectMedia(second);
  expect(await commits()).toBe(1);
  await Promise.all([goHome(first), goHome(second)]);
});

test('after edits on both devices, one of them offline, every answer keeps both versions', async () => {
  const texts = ['甲'];
  const still = await newPicture(first, '剧照');
  for (const [answer, copy] of [
    ['加载云端版本', /海边（本机备份/],
    ['另存为副本', /海边（副本）/],
  ] as const) {
    await openProject(second, name);
    await setFault(second, { kind: 'refuse', path: '/api/storage' });
    await addText(second, `「离线${answer}」`);
    await goHome(second);
    await chooseInCloudMenu(second, name, '重试同步');
    await waitForBadge(second, name, '同步中');
    await second.page.goto('about:blank');
    await clearFaults(second);
    await openProject(first, name);
    await editAndPush(first, answer);

    await second.page.goto(await second.host.address());
    await waitForBadge(second, name, '有冲突');
    await projectItem(second, name).click();
    await button(second, '稍后处理').click();
    await expectTexts(second, [...texts, `离线${answer}`]);
    // A push can raise the question while the cut is open, with an edit that isn't stored yet.
    const cut = await openCut(second);
    await cut.evaluate(() => TavrelCut?.editor.save.stop());
    await fillCut(cut, { media: { [answer]: still }, overlay: [track('titles', [textClip(answer)])] });
    await button(second, '处理冲突').dispatchEvent('click');
    await second.page.getByRole('dialog').getByRole('button', { name: answer }).click();
    await second.page.getByText(/本机版本已/).waitFor();
    if (answer === '加载云端版本') await closeCut(second);
    else await cutWorkbench(second).waitFor({ state: 'detached' });
    await goHome(second);

    await second.page.getByRole('listitem', { name: copy }).click();
    await expectTexts(second, [...texts, `离线${answer}`]);
    await expectCut(second, answer);
    await goHome(second);
    texts.push(answer);
    await openProject(second, name);
    await expectTexts(second, texts);
    // The first time the cloud had no cut that could take the place of this device's.
    await expectCut(second, '加载云端版本');
    await goHome(second);
    await chooseInCloudMenu(second, name, '重试同步');
    await waitForBadge(second, name, '已同步');
    await openProject(first, name);
    await expectCut(first, '加载云端版本');
    await goHome(first);
  }
}, 300_000);

test('a device that opens what another one edits may view it, and gets the newest when it takes over', async () => {
  await openProject(first, name);
  const before = await commits();
  await addText(first, '「乙」');
  await expect.poll(commits, patience).toBeGreaterThan(before);

  await openProject(second, name);
  await button(second, '只读查看').click();
  await second.page.getByText(/只读查看 · 「.+」正在编辑/).waitFor();
  await editAndPush(first, '丙');
  await button(second, '改为编辑').click();
  await expectTexts(second, ['甲', '加载云端版本', '另存为副本', '乙', '丙']);
  await button(second, '改为编辑').waitFor({ state: 'hidden' });
});
