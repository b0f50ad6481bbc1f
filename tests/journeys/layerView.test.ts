import { execFileSync } from 'node:child_process';
import { copyFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { CanvasNodeData } from '@/canvas/model/records';
import { toAssetUrl, toPlatformFilePath } from '@/common/assetUrl';
import type { LayerStack } from '@/workbenches/layers/stack/records';
import { node } from '../builders/canvas';
import {
  button,
  drag,
  isOnDisk,
  logIn,
  menuRow,
  nodeOnCanvas,
  openProject,
  openProjectWith,
  patience,
  placeOn,
  pressRun,
  readDocument,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;
let name = '';

async function draw(name: string, width: number, height: number, shapes: string): Promise<string> {
  const path = join(studio.folder, `${name}.png`);
  await sharp(Buffer.from(`<svg width="${width}" height="${height}">${shapes}</svg>`))
    .png()
    .toFile(path);
  return toAssetUrl(path);
}

/** A red ball and a word before a blue wall. */
async function drawStack() {
  const wall = await draw('wall', 900, 1200, '<rect width="900" height="1200" fill="#204a80"/>');
  const ball = await draw('ball', 400, 400, '<circle cx="200" cy="200" r="195" fill="#d04020"/>');
  const word = await draw('word', 600, 150, '<rect y="20" width="600" height="110" fill="#ffffff"/>');
  const layer = { visible: true, origin: 'ai-split' };
  const layers = [
    { ...layer, id: 'wall', name: '墙', image: wall, x: 0, y: 0, w: 1, h: 1, origin: 'ai-background' },
    { ...layer, id: 'ball', name: '球', image: ball, x: 0.1, y: 0.5, w: 4 / 9, h: 1 / 3 },
    { ...layer, id: 'word', name: '字', image: word, x: 0.1, y: 0.1, w: 6 / 9, h: 1 / 8, sourceText: '夏天' },
  ];
  return { version: 1, status: 'ready', source: { image: wall, width: 900, height: 1200 }, layers };
}

async function stackNow(): Promise<LayerStack> {
  const { nodes } = await readDocument(studio);
  return nodes.find(({ id }) => id === 'stack')?.data.layerStack as LayerStack;
}

const layerNow = async (id: string) => (await stackNow()).layers.find(layer => layer.id === id);

/** A point of the node's picture, in fractions. */
const placeIn = (x: number, y: number) => placeOn(nodeOnCanvas(studio, 'stack'), x, y);

/** As ffmpeg sees it, in sixteenths of its size: the colours of each sixth column and row. */
function coloursOf(path: string): number[] {
  const scaled = ['-vf', 'scale=9:12:flags=area,format=rgb24', '-f', 'rawvideo', '-'];
  return [...execFileSync('ffmpeg', ['-v', 'error', '-i', path, ...scaled])];
}

test('each change of a layer is one undo, and an earlier bitmap is there after a restart', async () => {
  await logIn(studio);
  name = await openProjectWith(studio, {
    nodes: [
      node(
        'stack',
        {
          nodeKind: 'layers',
          layerStack: await drawStack(),
          layerCount: 3,
          image: await draw('a', 9, 12, ''),
        },
        { height: 400, style: { width: 300, height: 400 } },
      ),
    ],
  });
  await nodeOnCanvas(studio, 'stack').click({ position: { x: 20, y: 380 } });
  await page.getByRole('complementary', { name: '图层' }).waitFor();
  const before = await stackNow();

  const undo = async () => {
    await page.keyboard.press('Control+z');
    await expect
      .poll(async () => (await stackNow()).layers.map(({ x, w, image }) => [x, w, image]))
      .toEqual(before.layers.map(({ x, w, image }) => [x, w, image]));
  };
  await expect
    .poll(() => page.locator('[data-layer-id="ball"] img, img[data-layer-id="ball"]').count())
    .toBe(2);
  await page.mouse.click(...(await placeIn(0.3, 0.65)));
  await drag(studio, await placeIn(0.3, 0.65), await placeIn(0.5, 0.75));
  await expect.poll(async () => (await layerNow('ball'))?.x).toBeCloseTo(0.3);
  await undo();
  await button(studio, '旋转').click();
  await expect.poll(async () => (await layerNow('ball'))?.image, patience).not.toBe(before.layers[1]?.image);
  await undo();

  await button(studio, '换颜色').click();
  await page.getByLabel('选择颜色').fill('#20a040');
  // The canvas shows the colour before the layer has it.
  const shown = page.locator('img[data-layer-id="ball"]');
  await expect.poll(() => shown.getAttribute('src'), patience).toMatch(/^blob:/);
  expect((await layerNow('ball'))?.repaintHistory).toBeUndefined();
  await button(studio, '应用').click();
  await expect.poll(async () => (await layerNow('ball'))?.repaintHistory?.length, patience).toBe(2);

  // Delete means the layer, and its undo brings back only that.
  await page.keyboard.press('Delete');
  await expect.poll(async () => (await stackNow()).layers.length).toBe(2);
  await page.keyboard.press('Control+z');
  await expect.poll(async () => (await stackNow()).layers.length).toBe(3);

  const recoloured = String((await layerNow('ball'))?.image);
  await expect.poll(() => isOnDisk(studio, recoloured), patience).toBe(true);
  await studio.restart();
  await openProject(studio, name);
  await nodeOnCanvas(studio, 'stack').click({ position: { x: 20, y: 380 } });
  await page.getByRole('list', { name: '图层列表' }).getByRole('button', { name: /^球/ }).click();
  await page.getByRole('toolbar', { name: '图层工具栏' }).getByRole('button', { name: '历史' }).click();
  await page.getByRole('option', { name: /原图/ }).click();
  await expect.poll(async () => (await layerNow('ball'))?.image, patience).toBe(before.layers[1]?.image);
});

test('the workbench changes the node in one step, and other programs read its PSD', async () => {
  await button(studio, '图层工作台').click();
  const workbench = page.getByRole('dialog', { name: '图层工作台' });
  const before = await stackNow();
  await workbench.getByRole('button', { name: /^字/ }).click();
  await workbench.getByRole('button', { name: '转可编辑文本' }).click();
  await workbench.getByLabel('文本内容').waitFor();
  // The pressed button has gone, and the keys are still the workbench's.
  await page.keyboard.press('Control+z');
  await workbench.getByRole('button', { name: '转可编辑文本' }).click();
  await workbench.getByLabel('文本内容').fill('夏天来了，海边见');
  await workbench.getByRole('button', { name: /^球/ }).click();
  await workbench.getByLabel('曝光').first().fill('40');
  await workbench.getByLabel('不透明度').first().fill('50');
  await workbench.getByRole('button', { name: '更多：球' }).click();
  await page.getByRole('menuitem', { name: '上移一层' }).click();
  expect(await stackNow()).toEqual(before);
  // What isn't applied yet outlives a kill. It goes on from the layers that are in the project's file.
  await expect.poll(() => isOnDisk(studio, JSON.stringify(before.layers)), patience).toBe(true);
  const isKept = () => page.evaluate(() => Object.keys(localStorage).some(key => key.includes('/layers/')));
  await expect.poll(isKept).toBe(true);
  await studio.restart('SIGKILL');
  await openProject(studio, name);
  await nodeOnCanvas(studio, 'stack').click({ position: { x: 20, y: 380 } });
  await button(studio, '图层工作台').click();
  await workbench.getByRole('button', { name: '应用到节点' }).click();
  await workbench.waitFor({ state: 'detached' });

  const after = await stackNow();
  expect(after.layers.map(({ id }) => id)).toEqual(['wall', 'word', 'ball']);
  expect(after.layers[1]?.text?.content).toBe('夏天来了，海边见');
  expect(after.layers[2]).toMatchObject({ opacity: 0.5, adjustments: { exposure: 40 } });
  await page.keyboard.press('Control+z');
  await expect.poll(stackNow).toEqual(before);
  await page.keyboard.press('Control+Shift+z');
  await expect.poll(stackNow).toEqual(after);
  await page.getByRole('region', { name: '中控台' }).getByRole('textbox').first().fill('换成夜晚');
  await pressRun(studio);

  const download = page.waitForEvent('download');
  await button(studio, '导出 PSD').click();
  const psd = join(studio.folder, '图层.psd');
  copyFileSync(await (await download).path(), psd);
  // The run that followed at once was sent the layers as they lie now.
  const near = (colours: number[]) => colours.map(colour => Math.round(colour / 8));
  async function sentPicture() {
    const { nodes } = await readDocument(studio);
    const result = nodes.find(({ id }) => id !== 'stack')?.data as CanvasNodeData | undefined;
    return result?.references?.[0]?.imageUrl;
  }
  await expect.poll(sentPicture, patience).toBeTruthy();
  const sent = toPlatformFilePath(String(await sentPicture()), 'linux');
  expect(near(coloursOf(sent))).toEqual(near(coloursOf(psd)));
});

test('what is drawn and written on the node stays while its layers change', async () => {
  await studio.restart();
  const image = await draw('b', 900, 1200, '');
  const data = { nodeKind: 'layers' as const, layerStack: await drawStack(), layerCount: 3, image };
  const size = { height: 400, style: { width: 300, height: 400 } };
  await openProjectWith(studio, { nodes: [node('stack', data, size)] });
  const pictureNow = async () => (await readDocument(studio)).nodes[0]?.data.image;
  const editing = page.getByRole('toolbar', { name: '编辑工具' });
  const select = () => nodeOnCanvas(studio, 'stack').click({ position: { x: 20, y: 380 } });
  async function changeLayers(act: () => Promise<void>) {
    const before = await pictureNow();
    await act();
    await page.keyboard.press('Escape');
    await expect.poll(pictureNow, patience).not.toBe(before);
  }

  await select();
  await button(studio, '编辑图片').click();
  await editing.getByRole('button', { name: '箭头' }).click();
  const board = page.locator('.canvas-container');
  await drag(studio, await placeOn(board, 0.45, 0.4), await placeOn(board, 0.55, 0.6));
  await page.getByText('历史 2/2').waitFor();
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  await editing.waitFor({ state: 'hidden' });
  const wish = page.getByRole('textbox', { name: '修图提示词（可选）' });
  const retouch = page.getByRole('button', { name: '在图上画箭头写字说明想法' });
  await retouch.click();
  await wish.fill('把球换成气球');
  await button(studio, '关闭AI修图面板').click();

  await select();
  await changeLayers(async () => {
    await page.mouse.click(...(await placeIn(0.3, 0.65)));
    await drag(studio, await placeIn(0.3, 0.65), await placeIn(0.5, 0.75));
  });
  await changeLayers(() => page.keyboard.press('Control+z'));
  await page.mouse.click(...(await placeIn(1.5, 0.5)));
  await select();
  await retouch.click();
  await expect.poll(() => wish.textContent(), patience).toContain('把球换成气球');
  await button(studio, '关闭AI修图面板').click();
  await button(studio, '编辑图片').click();
  await page.getByText('历史 2/2').waitFor();
});

test('a copy that has just been put there is dragged as a whole, until it is clicked', async () => {
  await studio.restart();
  const data = { nodeKind: 'layers' as const, layerStack: await drawStack(), layerCount: 3 };
  const size = { height: 400, style: { width: 300, height: 400 } };
  await openProjectWith(studio, { nodes: [node('stack', data, size)] });
  await nodeOnCanvas(studio, 'stack').click({ button: 'right', position: { x: 20, y: 380 } });
  await menuRow(studio, '创建副本').click();
  const copyNow = async () => (await readDocument(studio)).nodes.find(({ id }) => id !== 'stack');
  await expect.poll(copyNow).toBeTruthy();
  const before = await copyNow();
  const copy = nodeOnCanvas(studio, before?.id ?? '');
  const pullBall = async () => drag(studio, await placeOn(copy, 0.3, 0.65), await placeOn(copy, 0.5, 0.75));
  await copy.locator('img[data-layer-id="ball"]').waitFor();
  await pullBall();
  await expect.poll(async () => (await copyNow())?.position).not.toEqual(before?.position);
  const moved = await copyNow();
  expect(moved?.data.layerStack).toEqual(before?.data.layerStack);

  // Until its next timer, the canvas takes a click for the end of the drag. No hand is as quick.
  await page.evaluate(() => new Promise(resolve => setTimeout(resolve)));
  await page.mouse.click(...(await placeOn(copy, 0.3, 0.65)));
  await pullBall();
  await expect.poll(async () => (await copyNow())?.data.layerStack).not.toEqual(before?.data.layerStack);
  expect((await copyNow())?.position).toEqual(moved?.position);
});
