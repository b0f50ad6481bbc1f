import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { databases } from '@/common/databases';
import {
  addText,
  button,
  chooseFiles,
  chooseInProjectMenu,
  drag,
  goHome,
  newProject,
  openProject,
  patience,
  projectItem,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page, folder } = studio;

/** What the user sees and presses. */
function userOf(page: Page) {
  const on = { page };
  const texts = page.getByRole('region', { name: '节点文字' });
  return {
    button: (name: string) => button(on, name),
    project: (name: string) => projectItem(on, name),
    texts,
    create: (name: string) => newProject(on, name),
    open: (name: string) => openProject(on, name),
    goHome: () => goHome(on),
    async write(text: string) {
      await addText(on, text);
      await page.keyboard.press('Escape');
    },
    choose: (opener: string, file: string) => chooseFiles(button(on, opener), file),
  };
}

const user = userOf(page);

async function newPicture(name: string): Promise<string> {
  const path = join(folder, name);
  await sharp({ create: { width: 320, height: 200, channels: 3, background: '#3a7' } }).toFile(path);
  return path;
}

test('a project is there after a restart, with its name and cover, at the same place of the canvas', async () => {
  await user.create('雨夜追车');
  await user.write('黄昏的山谷');
  // It goes after a moment, which a busy machine may need for the drag.
  const saved = page.getByText('已保存').waitFor();
  // Where nothing is selected, only the hand moves the canvas.
  await page.mouse.click(900, 300);
  await drag(studio, [200, 700], [90, 520]);
  await saved;
  const place = await user.texts.boundingBox();
  await user.goHome();

  await user.project('雨夜追车').hover();
  await user.button('设为封面').click();
  await user.choose('从文件选择图片', await newPicture('cover.png'));
  const cover = user.project('雨夜追车').locator('img');
  await cover.waitFor();

  await studio.restart();
  await expect
    .poll(() => cover.evaluate((image: HTMLImageElement) => image.naturalWidth), patience)
    .toBe(320);
  await user.open('雨夜追车');
  expect(await user.texts.innerText()).toBe('黄昏的山谷');
  await expect.poll(() => user.texts.boundingBox()).toEqual(place);
  await user.goHome();
});

test('a project is renamed, deleted, found again, and deleted for good', async () => {
  await user.create('草稿');
  await user.goHome();
  const act = async (name: string, action: string) => {
    await user.project(name).hover();
    await user.project(name).getByRole('button', { name: action }).click();
  };
  await act('草稿', '重命名');
  await page.keyboard.type('定稿');
  await page.keyboard.press('Enter');
  await act('定稿', '删除');
  await user.project('定稿').waitFor({ state: 'detached' });

  await user.button('回收站 1').click();
  await user.button('找回').click();
  await page.keyboard.press('Escape');
  await act('定稿', '删除');
  await user.button('回收站 1').click();
  await user.button('彻底删除').click();
  // The second press must come within seconds, also on a busy machine.
  await user.button('确认删除').dispatchEvent('click');
  await page.getByText('回收站是空的').waitFor();
  await page.keyboard.press('Escape');
  await studio.restart();
  await user.project('雨夜追车').waitFor();
  expect(await user.project('定稿').count()).toBe(0);

  // Nobody has to sign in to find what lies on this machine's disk.
  await page.evaluate(name => {
    localStorage.clear();
    indexedDB.deleteDatabase(name);
  }, databases.settings.name);
  await page.reload();
  await user.project('雨夜追车').locator('img').waitFor(patience);
  expect(await user.project('定稿').count()).toBe(0);
});

test('what the user does to the canvas is undone and redone by the keyboard', async () => {
  await user.open('雨夜追车');
  await user.write('远处有风');
  const written = page.locator('.react-flow__node', { hasText: '远处有风' });
  // On the canvas, which itself moves until the node's card is whole.
  const place = () => written.evaluate((node: HTMLElement) => node.style.transform);
  const start = await place();
  await written.hover();
  await page.mouse.down();
  await page.mouse.move(700, 600, { steps: 5 });
  await page.mouse.up();
  const moved = await place();
  expect(moved).not.toBe(start);
  await page.keyboard.press('Delete');
  expect(await user.texts.count()).toBe(1);

  await page.keyboard.press('Control+z');
  await expect.poll(place).toBe(moved);
  await page.keyboard.press('Control+z');
  await expect.poll(place).toBe(start);
  await page.keyboard.press('Control+Shift+z');
  await expect.poll(place).toBe(moved);
  await user.goHome();
});

/** What a project shows: its texts, and how many bytes each of its pictures has. */
async function contentOf(page: Page) {
  const texts = await userOf(page).texts.allInnerTexts();
  const pictures = page.locator('.react-flow__node img');
  await pictures.first().waitFor();
  const sizes = await pictures.evaluateAll(images =>
    Promise.all(
      images.map(async image => (await (await fetch((image as HTMLImageElement).src)).blob()).size),
    ),
  );
  return { texts, sizes };
}

test('a package brings a project with its media into an empty installation', async () => {
  const picture = await sharp(await newPicture('node.png')).toBuffer();
  const nodes = [
    { id: 'a', type: 'UNIVERSAL', position: { x: 0, y: 0 }, data: { mode: 'TEXT', prompt: '分镜一' } },
    {
      id: 'b',
      type: 'UNIVERSAL',
      position: { x: 400, y: 0 },
      data: { mode: 'IMAGE', image: `data:image/png;base64,${picture.toString('base64')}` },
    },
  ];
  const file = join(folder, '分镜.json');
  await writeFile(file, JSON.stringify({ projectName: '分镜', nodes, connections: [] }));
  await user.choose('导入', file);
  await user.project('分镜').locator('img').waitFor();
  await user.open('分镜');
  const content = await contentOf(page);
  expect(content).toEqual({ texts: ['分镜一'], sizes: [picture.length] });

  const download = page.waitForEvent('download');
  await chooseInProjectMenu({ page }, '导出项目包');
  const path = join(folder, (await download).suggestedFilename());
  await (await download).saveAs(path);
  await user.goHome();

  const { page: otherPage } = await openStudio(studio.sandbox);
  const other = userOf(otherPage);
  await otherPage.getByText('还没有项目').waitFor();
  await other.choose('导入', path);
  await other.open('分镜');
  expect(await contentOf(otherPage)).toEqual(content);
});

test('a second window only reads an open project, and can write it once the first has closed', async () => {
  await user.open('雨夜追车');
  const secondPage = await studio.context.newPage();
  await secondPage.goto(page.url());
  const second = userOf(secondPage);
  // It goes after a few seconds, which a busy machine may need for the canvas.
  const told = secondPage.getByText('该项目已在另一个标签页打开，此处为只读').waitFor();
  await Promise.all([told, second.open('雨夜追车')]);
  const count = await second.texts.count();
  await secondPage.locator('.react-flow__pane').dblclick({ position: { x: 60, y: 30 } });
  expect(await secondPage.getByRole('menuitem', { name: '文本节点' }).isDisabled()).toBe(true);
  await second.goHome();

  await page.close();
  // The browser lets go of what a closed window held a little later.
  const heldProjects = () =>
    secondPage.evaluate(async () => {
      const { held = [] } = await navigator.locks.query();
      return held.filter(({ name }) => name?.startsWith('tavrel-project:')).length;
    });
  await expect.poll(heldProjects, patience).toBe(0);
  await second.open('雨夜追车');
  await second.write('第二个窗口');
  await secondPage.getByText('已保存').waitFor();
  expect(await second.texts.count()).toBe(count + 1);
});
