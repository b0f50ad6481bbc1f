import { beforeAll, expect, test } from 'vitest';
import type { CanvasNodeData } from '@/canvas/model/records';
import { newFilm, newPicture } from './mediaFiles';
import {
  button,
  canUndo,
  chooseFiles,
  goHome,
  logIn,
  menuRow,
  newProject,
  nodeOnCanvas,
  patience,
  readDocument,
  screenshot,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;
beforeAll(() => logIn(studio));

const dataNow = async () => (await readDocument(studio)).nodes.map(({ data }) => data as CanvasNodeData);
const count = async () => (await dataNow()).length;

/** Opens the menu for new nodes where the canvas is empty. */
async function openAddMenu() {
  const [x = 0, y = 0] = await page.evaluate(() => {
    const spots = Array.from({ length: 400 }, (_, at) => [
      160 + (at % 20) * 50,
      110 + Math.floor(at / 20) * 40,
    ]);
    return (
      spots.find(([x = 0, y = 0]) => document.elementFromPoint(x, y)?.matches('.react-flow__pane')) ?? []
    );
  });
  await page.mouse.dblclick(x, y);
}

/** Adds a workbench's node, and opens it. */
async function openNew(row: string) {
  await openAddMenu();
  await menuRow(studio, row).click();
  const { nodes } = await readDocument(studio);
  await nodeOnCanvas(studio, nodes.at(-1)?.id ?? '')
    .getByRole('button', { name: '打开' })
    .click();
}

async function importFile(path: string) {
  const before = await count();
  await openAddMenu();
  await chooseFiles(menuRow(studio, '上传图片/视频'), path);
  await expect.poll(async () => (await dataNow())[before]?.status, patience).toBe('success');
  return (await readDocument(studio)).nodes[before]?.id ?? '';
}

test('after a piece was cut out of a film, undo takes the piece, and then the film', async () => {
  await newProject(studio, '剪一段');
  const film = await importFile((await newFilm(studio, '海边', { seconds: 3 })).path);
  await nodeOnCanvas(studio, film).click();
  await button(studio, '编辑视频（抽帧/切分）').click();
  const editor = page.getByRole('dialog', { name: '编辑视频' });
  await expect
    .poll(() => editor.getByRole('slider', { name: '裁剪入点' }).getAttribute('aria-valuemax'), patience)
    .toBe('3');
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('Shift+ArrowRight');
  await page.keyboard.press('i');
  await editor.getByRole('button', { name: '裁剪导出' }).click();
  await page.getByText(/^已裁剪导出/).waitFor();
  await page.keyboard.press('Escape');
  await editor.waitFor({ state: 'hidden' });
  const counts = [await count()];
  for (const key of ['Control+z', 'Control+z', 'Control+Shift+z', 'Control+Shift+z']) {
    await page.keyboard.press(key);
    counts.push(await count());
  }
  expect(counts).toEqual([2, 1, 0, 1, 2]);
  await goHome(studio);
});

test('what was made in workbenches stays, however often undo is pressed', async () => {
  await newProject(studio, '一天的工作');
  await openNew('一键漫画节点');
  await page.getByLabel('故事内容').fill('小满在灯塔下捡到一只罗盘。');
  await button(studio, '关闭一键漫画').click();
  await openNew('3D 导演台节点');
  await page.getByRole('region', { name: '3D 导演台' }).waitFor();
  await button(studio, '关闭3D 导演台').click();
  await openNew('口播节点');
  await page.getByLabel('口播正文').fill('大家好，我是小林。');
  await button(studio, '保存文案').click();
  await button(studio, '关闭口播').click();
  const photo = await importFile((await newPicture(studio, '窗户')).path);
  await nodeOnCanvas(studio, photo).click({ position: { x: 30, y: 60 } });
  await page.getByRole('button', { name: '在图上画箭头写字说明想法' }).click();
  const settings = page.getByRole('complementary', { name: '修图设置' });
  await settings.getByRole('button', { name: '截图' }).click();
  await button(studio, '确认截图').click();
  await settings.getByRole('img', { name: '画布截图' }).waitFor();
  await page.getByRole('textbox', { name: '修图提示词（可选）' }).fill('改成夜晚');
  await settings.getByRole('button', { name: '生成' }).click();
  await expect
    .poll(async () => (await dataNow()).find(data => data.retouchDraftOf)?.status, patience)
    .toBe('success');
  await button(studio, '关闭AI修图面板').click();
  // The result is still on its way into a file.
  const work = async () =>
    (await dataNow()).map(({ comic, koubo, directorDeskProject, retouchDraftOf, fileName }) => [
      [comic, koubo, directorDeskProject],
      [retouchDraftOf, fileName],
    ]);
  const before = await work();
  expect(before).toHaveLength(5);

  await page.keyboard.press('Control+z');
  await page.getByText('里已有内容，撤销不会移走它；不需要时请删除').waitFor();
  await screenshot(studio, 'undo-keeps-work');
  for (let press = 0; press < 10 && (await canUndo(studio)); press++) await page.keyboard.press('Control+z');
  expect(await canUndo(studio)).toBe(false);
  expect(await work()).toEqual(before);
});
