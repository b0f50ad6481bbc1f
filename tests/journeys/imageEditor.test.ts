/*
 * Opens the image editor from a node on the canvas and from a file on disk, draws marks with the
 * mouse and checks the picture that comes out. Both tests share one studio and the locator of the
 * editing toolbar, whose appearance and disappearance tell them whether the editor is open. What
 * counts in the end is the stored document, which is polled because it follows the page with a
 * delay.
 */
import { expect, test } from 'vitest';
import { node } from '../builders/canvas';
import { newPicture } from './mediaFiles';
import {
  button,
  drag,
  isOnDisk,
  nodeOnCanvas,
  openProject,
  openProjectWith,
  patience,
  placeOn,
  readDocument,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;
const tools = page.getByRole('toolbar', { name: '编辑工具' });
const stored = expect.stringMatching(/^asset:/);

async function editPhoto() {
  await nodeOnCanvas(studio, 'photo').click({ position: { x: 30, y: 60 } });
  await button(studio, '编辑图片').click();
  await tools.waitFor();
}

async function draw(tool: string) {
  const board = page.locator('.canvas-container');
  await tools.getByRole('button', { name: tool }).click();
  await drag(studio, await placeOn(board, 0.4, 0.4), await placeOn(board, 0.6, 0.6));
  // The editor returns to its selection tool once a mark is finished. Waiting for that keeps a
  // second `draw` from starting too early.
  await tools.getByRole('button', { name: /^选择/, pressed: true }).waitFor();
}

const nodes = async () => (await readDocument(studio)).nodes;

test('marks outlive a crash, and reach the canvas as a picture of their own', async () => {
  const photo = await newPicture(studio, '海边');
  const name = await openProjectWith(studio, {
    nodes: [node('photo', { image: photo.url, fileName: '海边.png' })],
  });
  await editPhoto();
  await draw('箭头');
  await draw('矩形');
  await page.keyboard.press('Control+z');
  // The untouched picture is step 1, the arrow 2 and the rectangle 3, so one undo gives 2/3. After
  // the restart it reads 2/2: the arrow is kept, the undone rectangle is not.
  await page.getByText('历史 2/3').waitFor();
  await expect.poll(async () => (await nodes())[0]?.data.imageOverlay).toContain('Triangle');
  // SIGKILL leaves the host no time to write, so the mark must be on disk before it is sent.
  await expect.poll(() => isOnDisk(studio, 'Triangle'), patience).toBe(true);
  await studio.restart('SIGKILL');

  await openProject(studio, name);
  await editPhoto();
  await page.getByText('历史 2/2').waitFor();
  await button(studio, '导入画布').click();
  await tools.waitFor({ state: 'hidden' });
  await expect
    .poll(nodes, patience)
    .toMatchObject([{ id: 'photo' }, { data: { image: stored, refNodeIds: ['photo'] } }]);
  // It is called by its source, not by a name that several would share.
  expect((await nodes())[1]?.data).toMatchObject({ autoName: expect.stringContaining('海边') });
  expect((await nodes())[1]?.data).not.toHaveProperty('name');
  expect((await readDocument(studio)).connections).toMatchObject([{ source: 'photo' }]);
});

test('a picture from the disk is chosen, named and edited; its result belongs to no other node', async () => {
  const local = await newPicture(studio, '新图');
  await openProjectWith(studio, { nodes: [] });
  await button(studio, '图片编辑器（点击或拖入）').click();
  await page.getByText('画布上还没有图片').waitFor();
  const dialog = page.waitForEvent('filechooser');
  await button(studio, '从本地导入').click();
  await (await dialog).setFiles(local.path);
  await tools.waitFor();
  await page.getByLabel('文件名').fill('成片');
  await page.keyboard.press('Enter');
  await draw('马赛克');
  await button(studio, '导入画布').click();
  // The project began empty and the match includes the array's length, so the result is its only
  // node.
  await expect.poll(nodes, patience).toMatchObject([{ data: { fileName: '成片.png', image: stored } }]);
});
