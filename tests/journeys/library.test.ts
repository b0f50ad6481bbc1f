/** The asset library with mouse and keyboard, and a second device that follows it. */
import { readFile } from 'node:fs/promises';
import { node } from '@tests/builders/canvas';
import { beforeAll, expect, test } from 'vitest';
import { newFilm, newPicture, newSound } from './mediaFiles';
import {
  button,
  chooseFiles,
  logIn,
  menuRow,
  newProject,
  nodeOnCanvas,
  openProjectWith,
  patience,
  readDocument,
  screenshot,
  switchTheme,
} from './steps';
import { openStudio, type Studio } from './studio';

const studio = await openStudio();
const { page } = studio;
const [picture, film, sound] = await Promise.all([
  newPicture(studio, '海边'),
  newFilm(studio, '夜航', { seconds: 1 }),
  newSound(studio, '旁白'),
]);

/**
 * The page is taken from the argument, not from the outer `page`, so the helpers built on this one
 * can look at the second device when it is passed as `on`.
 */
const library = ({ page }: Studio) => page.getByRole('dialog', { name: '资产管理' });
const control = (name: string, on = studio) => library(on).getByRole('button', { name, exact: true });
const card = (name: string, on = studio) => library(on).getByRole('listitem', { name, exact: true });
const place = (name: string, on = studio) =>
  library(on).getByRole('navigation', { name: '分类' }).getByRole('button', { name, exact: true });

/**
 * Compares the whole list, order included, so an extra card fails as surely as a missing one.
 * `evaluateAll` does not wait for cards to appear, which is why the reading is polled. The caller
 * must await the returned promise.
 */
function expectListed(names: string[], on = studio) {
  const listed = () =>
    library(on)
      .getByRole('listitem')
      .evaluateAll(cards => cards.map(card => card.ariaLabel));
  return expect.poll(listed, patience).toEqual(names);
}

/**
 * Ends with the dialog still open, so that a test can pick options there before it calls
 * `confirmSave`.
 */
async function askToSave(nodeId: string, name: string) {
  await nodeOnCanvas(studio, nodeId).click({ button: 'right', position: { x: 40, y: 20 } });
  await menuRow(studio, '保存到资产库').click();
  await page.getByLabel('资产名称').fill(name);
}

async function confirmSave() {
  await button(studio, '确认保存').click();
  // Without this wait, the next `askToSave` could start while the old dialog still covers the
  // canvas.
  await page.getByLabel('资产名称').waitFor({ state: 'detached' });
}

async function downloadedBy(act: () => Promise<unknown>) {
  // The wait for the event is set up before `act` runs. A download that begins at once would
  // otherwise be missed.
  const [download] = await Promise.all([page.waitForEvent('download'), act()]);
  return { name: download.suggestedFilename(), path: await download.path() };
}

beforeAll(async () => {
  await logIn(studio);
  // The tests build on each other in order: these four nodes are saved to the library by the first
  // test, and the later ones use what it stored. The first test also skips exactly four nodes when
  // it looks for new ones.
  await openProjectWith(studio, {
    nodes: [
      node('picture', {
        mode: 'IMAGE',
        image: picture.url,
        prompt: '黄昏的浪',
        apiModel: 'parlo-image-2-o2',
      }),
      node('film', { mode: 'VIDEO', video: film.url }, { at: [700, 0] }),
      node('sound', { mode: 'AUDIO', audio: sound.url }, { at: [1400, 0] }),
      node('text', { mode: 'TEXT', prompt: '她回头看了一眼。' }, { at: [2000, 0] }),
    ],
    viewport: { x: 40, y: 200, zoom: 0.5 },
  });
});

test('nodes are saved, searched, filed and moved in a batch, and come back onto the canvas', async () => {
  await askToSave('picture', '海边日落');
  // A picture that a model has made is offered as a recipe first.
  await page.getByRole('button', { name: '素材 存一份作品文件' }).click();
  await button(studio, '新建分类').click();
  await page.getByLabel('新分类名称').fill('短片');
  await page.keyboard.press('Enter');
  await screenshot(studio, 'library-save');
  await confirmSave();
  // The entries keep the order in which they are written, so the text is saved last. The list
  // below shows the newest first: 台词, 旁白, 夜航, and then the picture that was saved before the loop.
  for (const [id, name] of Object.entries({ film: '夜航', sound: '旁白', text: '台词' })) {
    await askToSave(id, name);
    await confirmSave();
  }

  await button(studio, '资产库').click();
  await expectListed(['台词', '旁白', '夜航', '海边日落']);
  const search = page.getByPlaceholder('搜索资产：名称 / 拼音 / 提示词');
  // Each query hits in another way: HBRL and yh are pinyin initials in upper and lower case, while
  // 回头 stands only in the text's prompt and not in its name 台词.
  for (const [query, found] of Object.entries({ HBRL: '海边日落', 回头: '台词', yh: '夜航' })) {
    await search.fill(query);
    await expectListed([found]);
  }
  // The query has to go first, since 旁白 does not match the last one, yh.
  await search.fill('');
  await card('旁白').click();
  await card('旁白').getByRole('img', { name: '正在播放' }).waitFor();
  await place('短片').click();
  await expectListed(['海边日落']);

  // The folder is made while 短片 is open, so the picture can be dropped on it there. Afterwards the
  // folder alone is listed, as its content shows only inside it.
  await control('新建').click();
  await page.getByLabel('文件夹名称').fill('第一幕');
  await page.keyboard.press('Enter');
  await card('海边日落').dragTo(card('第一幕'));
  await expectListed(['第一幕']);
  await place('全部').click();
  await card('夜航').hover();
  await screenshot(studio, 'library-grid');
  // From here a click picks a card instead of opening or playing it. Both picked items then leave
  // the top level, where the folder and 旁白 remain.
  await control('批量').click();
  await card('夜航').click();
  await card('台词').click();
  await control('移动分类').click();
  await screenshot(studio, 'library-batch');
  await menuRow(studio, '第一幕').click();
  await expectListed(['第一幕', '旁白']);
  await control('退出批量').click();

  await card('第一幕').hover();
  await card('第一幕').getByRole('button', { name: '发送到画布' }).click();
  await library(studio).waitFor({ state: 'detached' });
  // The first four nodes are those of `beforeAll`. Sending the folder places one node for each of
  // its three items, in the order of the library's list.
  const placed = (await readDocument(studio)).nodes.slice(4);
  expect(placed.map(({ data }) => data)).toMatchObject([
    { apiModel: 'Asset', mode: 'TEXT', prompt: '她回头看了一眼。' },
    { apiModel: 'Asset', video: expect.stringMatching(/^asset:/), autoName: '夜航' },
    { apiModel: 'Asset', image: expect.stringMatching(/^asset:/), prompt: '黄昏的浪' },
  ]);
  // Three different positions mean that no node lies exactly on top of another.
  expect(new Set(placed.map(({ position }) => `${position.x} ${position.y}`)).size).toBe(3);
});

test('an item is exported as its file, and a backup brings back what was deleted', async () => {
  await button(studio, '资产库').click();
  await card('旁白').click({ button: 'right' });
  const file = await downloadedBy(() => menuRow(studio, '导出').click());
  expect((await readFile(file.path)).equals(await readFile(sound.path))).toBe(true);

  const backup = await downloadedBy(() => control('导出').click());
  expect(backup.name).toMatch(/^assets-backup-\d{4}-\d\d-\d\d\.json$/);
  await card('旁白').click({ button: 'right' });
  await menuRow(studio, '删除').click();
  await page.getByRole('dialog', { name: '删除资产' }).getByRole('button', { name: '删除' }).click();
  // Only the folder is left at the top level, because the other three items are inside it.
  await expectListed(['第一幕']);
  await chooseFiles(control('导入'), backup.path);
  // One item was deleted, so one comes back. The three in the folder are recognised and not
  // doubled, and the folder itself is not counted.
  await page.getByText('成功导入 1 个资产，3 个已在资产库中，保持不变').waitFor();
  await expectListed(['第一幕', '旁白']);
});

test('a second device gets items, folders and media, and its edits come back', async () => {
  // Sharing the sandbox gives both studios the same services, so that what one stores can reach
  // the other.
  const second = await openStudio(studio.sandbox);
  await logIn(second);
  await newProject(second, '另一台');
  await button(second, '资产库').click();
  /** A device looks at the cloud when its network returns, and else only every few minutes. */
  const afterPull =
    <Result>(on: Studio, read: () => Promise<Result>) =>
    () =>
      on.page.evaluate(() => dispatchEvent(new Event('online'))).then(read);
  // Each attempt fires `online` again before it reads, so one pull that comes too early does not
  // decide the test.
  const pulling = { timeout: 60_000, interval: 1000 };
  await expect
    .poll(
      afterPull(second, () => card('旁白', second).count()),
      pulling,
    )
    .toBe(1);
  await place('短片', second).click();
  await card('第一幕', second).click();
  await expectListed(['台词', '夜航', '海边日落'], second);
  // The width stays 0 until the picture has really loaded, so this proves that the media file has
  // arrived and not just its entry.
  const shownWidth = () =>
    card('海边日落', second).evaluate(card => card.querySelector('img')?.naturalWidth ?? 0);
  await expect.poll(afterPull(second, shownWidth), pulling).toBeGreaterThan(0);

  await switchTheme(second, 'light');
  await control('列表视图', second).click();
  await screenshot(second, 'library-list');
  await card('海边日落', second).getByRole('button', { name: '编辑' }).click();
  await second.page.getByLabel('名称', { exact: true }).fill('海边清晨');
  await second.page.getByLabel('所属文件夹').click();
  await screenshot(second, 'library-edit');
  // Without a folder the item leaves the list that is open here, and turns up at the top level on
  // the first device, whose library is still open from the test before.
  await second.page.getByRole('menuitemradio', { name: '无' }).click();
  await button(second, '保存').click();
  await expectListed(['台词', '夜航'], second);
  await expect
    .poll(
      afterPull(studio, () => card('海边清晨').count()),
      pulling,
    )
    .toBe(1);
});
