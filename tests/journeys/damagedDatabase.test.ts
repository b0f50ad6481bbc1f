/*
 * Checks that a project, its picture and its cut survive the loss of the browser's database,
 * because the host also keeps them as files. The first visit imports a project, adds a cut and
 * moves the storage to another folder. With the browser closed, the database is then broken on the
 * disk. The second visit opens the project regardless, resets the database and reads the cut back.
 * Both visits need the same profile and the same host, which runs on between them.
 */
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { markRoot } from '@/host/storage/rootPresence';
import { findChromium } from '@/host/systemPrograms.mjs';
import { textClip, track } from '../builders/cut';
import { closeCut, fillCut, openCut, readCut } from './cutSteps';
import { button } from './steps';
import { newDevice, watchForErrors } from './studio';

const { folder, userData, startHost } = await newDevice();
/**
 * The name holds characters with a meaning in URLs. `openProject` expects them encoded: `#` as
 * `%23`, the space as `%20` and `%` as `%25`.
 */
const root = join(folder, 'A#1 100%');
for (const path of [root, userData]) await mkdir(path, { recursive: true });
// A studio without a root settles on one of its own while it starts, and several times over.
await writeFile(join(userData, 'storage-config.json'), JSON.stringify({ rootPath: root }));
// Settings and mark have to be in place before the host starts further down.
await markRoot(root);
const profile = join(folder, 'profile');
const address = await startHost(['--no-window']).address();

/** Opens the studio in the same browser profile each time, and closes that browser afterwards. */
async function visit(act: (page: Page) => Promise<void>) {
  const context = await chromium.launchPersistentContext(profile, {
    executablePath: findChromium(),
    chromiumSandbox: process.getuid?.() !== 0,
  });
  watchForErrors(context);
  try {
    const page = await context.newPage();
    await page.goto(address);
    await act(page);
  } finally {
    // Closing also lets go of the profile, so its files can be changed between two visits.
    await context.close();
  }
}

/** Whole files only: while one is written, its new content stands beside it. */
async function projectFiles(root: string): Promise<string[]> {
  const names = await readdir(join(root, 'projects'));
  return names.filter(name => name.endsWith('.json'));
}

async function openProject(page: Page) {
  await page.getByRole('listitem', { name: '分镜' }).click();
  await page.locator('.react-flow__node img').first().waitFor();
  // The node shows a small copy, which would also be there without the file.
  const loadOriginal = async () => {
    const image = new Image();
    image.src = String(TavrelDeveloper?.document.nodes[0]?.data.image);
    // A picture that fails to load rejects here. Swallowing that returns a width of 0, and the
    // poll tries again.
    await image.decode().catch(() => {});
    return [image.naturalWidth, image.src];
  };
  // The width is that of the full picture made in the test. The slash after `%25` rules out the
  // folder ending in `-new`, so the picture is still read from the first root after the storage
  // has moved.
  await expect
    .poll(() => page.evaluate(loadOriginal), { timeout: 20_000 })
    .toEqual([320, expect.stringContaining('/A%231%20100%25/')]);
}

test('projects, their pictures and cuts outlive a database that the browser can not open any more, and it can be reset', async () => {
  const picture = await sharp({ create: { width: 320, height: 200, channels: 3, background: '#3a7' } })
    .png()
    .toBuffer();
  const image = `data:image/png;base64,${picture.toString('base64')}`;
  const node = { id: 'a', type: 'UNIVERSAL', position: { x: 0, y: 0 }, data: { mode: 'IMAGE', image } };
  const file = join(folder, '分镜.json');
  await writeFile(file, JSON.stringify({ projectName: '分镜', nodes: [node], connections: [] }));

  await visit(async page => {
    await page.getByText('还没有项目').waitFor();
    // Waited for before the click, or the event could pass unnoticed.
    const dialog = page.waitForEvent('filechooser');
    await page.getByRole('button', { name: '导入', exact: true }).click();
    await (await dialog).setFiles(file);
    await openProject(page);
    // The project's copy on the disk follows within seconds, beside the list of projects.
    await expect.poll(() => projectFiles(root), { timeout: 10_000 }).toHaveLength(2);
    await fillCut(await openCut({ page }), {
      media: { still: { path: 'docs/editor.png', url: '' } },
      overlay: [track('titles', [textClip('片名')])],
    });
    await closeCut({ page });
    // Leaves out the list of projects, so the one name left is the project's own file.
    const [project = ''] = (await projectFiles(root)).filter(name => !name.startsWith('projects.index'));
    await expect
      .poll(() => readFile(join(root, 'projects', project), 'utf8'), { timeout: 20_000 })
      .toContain('"cut":');
    // From now on everything is kept elsewhere, the cut too.
    await mkdir(`${root}-new`);
    for (const name of ['系统设置', '存储路径']) await button({ page }, name).click();
    await page.getByLabel('存储路径').fill(`${root}-new`);
    await button({ page }, '应用路径').click();
    await page.getByText('存储路径已应用，项目已复制过去').waitFor();
    // Read once, without polling: when the message appears, the copy has to be complete.
    expect(await readFile(join(`${root}-new`, 'projects', project), 'utf8')).toContain('"cut":');
  });

  const databases = join(profile, 'Default/IndexedDB');
  // IndexedDB keeps its data in LevelDB, which needs the manifest to know its own files. Without
  // it the database can't be opened, although the data files are still there.
  for (const name of await readdir(databases, { recursive: true })) {
    if (name.includes('MANIFEST')) await rm(join(databases, name));
  }
  await visit(async page => {
    // It is said for some seconds only.
    await Promise.all([page.getByText(/^本机数据库已损坏/).waitFor(), openProject(page)]);
    const listDatabases = () => page.evaluate(() => indexedDB.databases());
    // Shows that the damage is real, and that the project opened just now without help from the
    // database.
    await expect(listDatabases()).rejects.toThrow('Internal error opening backing store');
    for (const name of ['系统设置', '存储路径', '重置数据库']) await button({ page }, name).click();
    // The reset reloads the page. Clicking and waiting together keeps a quick load from being
    // missed, and `openProject` then starts on the new page.
    await Promise.all([page.waitForEvent('load'), page.getByText('重置', { exact: true }).click()]);
    await openProject(page);
    await expect(listDatabases()).resolves.not.toEqual([]);
    // The cut was added before the damage, so the title and the still can only come from what was
    // kept outside the database.
    const { tracks, assets } = await readCut(await openCut({ page }));
    expect([tracks.overlay, assets]).toMatchObject([[{ elements: [{ id: '片名' }] }], [{ id: 'still' }]]);
  });
});
