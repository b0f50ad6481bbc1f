import { readFile, rename, stat, truncate, writeFile } from 'node:fs/promises';
import { expect, onTestFinished, test } from 'vitest';
import { boundMentionText } from '@/canvas/model/mentions/parseMentions';
import type { CanvasNodeData } from '@/canvas/model/records';
import { connect, node } from '../builders/canvas';
import { newFilm, newPicture, newSound } from './mediaFiles';
import {
  button,
  canUndo,
  drag,
  goHome,
  nodeOnCanvas,
  openProject,
  openProjectWith,
  patience,
  readDocument,
  readNode,
  screenshot,
  switchTheme,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;

const at = (id: string, data: CanvasNodeData, x: number, y: number) =>
  node(id, data, { at: [x, y], style: { width: 300, height: 300 } });
const stored = (id: string) => readNode(studio, id);
const shown = (id: string) => nodeOnCanvas(studio, id);
const pixelWidth = (id: string) =>
  shown(id)
    .locator('img')
    .last()
    .evaluate((image: HTMLImageElement) => image.naturalWidth);
const clickPane = () => page.mouse.click(100, 120);

test('every kind of node shows its medium, or says why it cannot', async () => {
  const large = await newPicture(studio, '海岸', { width: 2400, height: 1800 });
  const run = await Promise.all(
    ['甲', '乙', '丙'].map(name => newPicture(studio, name, { width: 500, height: 500 })),
  );
  const [damaged, gone] = [await newPicture(studio, '损坏'), await newPicture(studio, '删除')];
  await writeFile(damaged.path, 'no picture');
  await rename(gone.path, `${gone.path}.away`);
  await openProjectWith(studio, {
    nodes: [
      at('large', { image: large.url, name: '海岸', configNode: true }, 0, 0),
      at('run', { images: run.map(({ url }) => url), autoName: '图片2' }, 480, 0),
      at('film', { video: (await newFilm(studio, '短片')).url }, 900, 0),
      at('sound', { audio: (await newSound(studio, '旁白')).url, fileName: '旁白.mp3' }, 1500, 0),
      at('damaged', { image: damaged.url }, 0, 700),
      at('gone', { image: gone.url }, 370, 700),
      at('config', { mode: 'VIDEO', configNode: true }, 740, 700),
      at('comic', { nodeKind: 'comic' }, 1110, 700),
      at('failed', { mode: 'IMAGE', status: 'error', errorMessage: '余额不足' }, 1480, 700),
    ],
  });
  await expect.poll(() => pixelWidth('large'), patience).toBe(800);
  await expect
    .poll(async () => (await stored('large'))?.style, patience)
    .toEqual({ width: 400, height: 300 });
  await expect.poll(async () => (await stored('film'))?.data.thumbnail, patience).toMatch(/^asset:/);
  const texts = {
    damaged: '图片无法显示',
    gone: '原图文件已删除',
    config: '视频节点',
    comic: '双击进入创作工作台',
    failed: '余额不足',
  };
  for (const [id, text] of Object.entries(texts)) await shown(id).getByText(text).waitFor();
  expect(await canUndo(studio)).toBe(false);
  await screenshot(studio, 'nodes');

  const lookAgain = shown('gone').getByRole('button', { name: '已放回，重新加载' });
  await lookAgain.click();
  await page.getByText('仍未找到文件').waitFor();
  await rename(`${gone.path}.away`, gone.path);
  await lookAgain.click();
  await expect.poll(() => pixelWidth('gone'), patience).toBe(640);

  await page.getByTitle('展开多图').click();
  await expect.poll(async () => (await stored('run'))?.style, patience).toEqual({ width: 624, height: 624 });
  await page.getByAltText('Image 3').click();
  await switchTheme(studio, 'light');
  await screenshot(studio, 'nodes-grid');
  await page.getByTitle('收起多图').click();
  await expect
    .poll(() => stored('run'), patience)
    .toMatchObject({ style: { width: 300 }, data: { selectedImageIndex: 2 } });
});

test('a cut-off picture says so and gets no thumbnail; pictures and runs show after a restart', async () => {
  const files = await Promise.all([
    newPicture(studio, '半张', { width: 1600, height: 1600 }),
    newPicture(studio, '半幅', { width: 500, height: 500, format: 'jpeg' }),
  ]);
  const [png, jpeg] = files;
  const whole = await readFile(png.path);
  for (const { path } of files) await truncate(path, Math.floor((await stat(path)).size / 2));
  const run = await Promise.all([500, 600].map(width => newPicture(studio, `${width}`, { width })));
  const name = await openProjectWith(studio, {
    nodes: [
      at('png', { image: png.url }, 0, 0),
      at('jpeg', { image: jpeg.url }, 400, 0),
      at('run', { images: run.map(({ url }) => url), selectedImageIndex: 1 }, 800, 0),
    ],
  });
  for (const id of ['png', 'jpeg']) await shown(id).getByText('图片无法显示').waitFor();
  expect((await stored('png'))?.data.thumbnail).toBeUndefined();

  await writeFile(png.path, whole);
  await shown('png').getByRole('button', { name: '重新加载' }).click();
  await expect.poll(() => pixelWidth('png'), patience).toBe(800);
  await goHome(studio);
  await studio.restart();
  await openProject(studio, name);
  await expect.poll(() => Promise.all(['png', 'run'].map(pixelWidth)), patience).toEqual([800, 600]);
});

test('a grid of pictures unfolds into the view, and its connection keeps to its middle', async () => {
  const { url } = await newPicture(studio, '四张', { width: 600, height: 600 });
  await openProjectWith(studio, {
    nodes: [
      node('source', { image: url }, { at: [600, 200] }),
      node('grid', { images: [url, url, url, url], selectedImageIndex: 0 }, { at: [950, 200] }),
    ],
    connections: [connect('source', 'grid')],
    viewport: { x: 0, y: 0, zoom: 1 },
  });
  const grid = nodeOnCanvas(studio, 'grid');
  await grid.getByRole('button', { name: '4 张' }).click();
  const measure = () =>
    grid.evaluate(element => {
      const { top, height, right } = element.getBoundingClientRect();
      const line = document.querySelector('.react-flow__edge path')?.getBoundingClientRect();
      const endsInMiddle = Math.abs((line?.bottom ?? 0) - top - height / 2) < 3;
      return {
        isOpen: height > 600 && !element.getAnimations({ subtree: true }).length,
        endsInMiddle,
        isInView: right < innerWidth,
      };
    });
  await expect.poll(measure, patience).toEqual({ isOpen: true, endsInMiddle: true, isInView: true });
});

test('a text is written with an input method, formatted, and undone in one step', async () => {
  const prompt = `# 分镜\n\n| a_b | c* |\n${boundMentionText('猫', 'x')} 跳下 [墙]\n* 甲`;
  await openProjectWith(studio, { nodes: [at('text', { mode: 'TEXT', prompt, textOrigin: 'ai' }, 0, 0)] });
  const editor = page.getByRole('textbox', { name: '文字' });
  const text = async () => (await stored('text'))?.data.prompt;
  await shown('text').dblclick();
  await editor.waitFor();
  await clickPane();
  await editor.waitFor({ state: 'detached' });
  expect([await text(), await canUndo(studio)]).toEqual([prompt, false]);

  await shown('text').dblclick();
  await editor.press('Control+End');
  await page.keyboard.press('Enter');
  await button(studio, '加粗').click();
  const keyboard = await studio.context.newCDPSession(page);
  await keyboard.send('Input.imeSetComposition', { text: 'huang hun', selectionStart: 9, selectionEnd: 9 });
  await keyboard.send('Input.insertText', { text: '黄昏' });
  await expect.poll(text, patience).toBe(`${prompt}\n* **黄昏**`);
  await button(studio, '背景颜色').click();
  await screenshot(studio, 'nodes-text');
  await page.getByRole('menuitemradio', { name: '蓝色' }).click();
  await page.keyboard.press('Backspace');
  await page.keyboard.press('Escape');
  await editor.waitFor({ state: 'detached' });
  expect(await text()).toBe(`${prompt}\n* **黄**`);

  await page.keyboard.press('Control+z');
  expect([await text(), (await stored('text'))?.data.backgroundColor]).toEqual([prompt, undefined]);
});

test('in the smallest window a text’s bar stays in reach, and saves the text to the library', async () => {
  await page.setViewportSize({ width: 960, height: 600 });
  onTestFinished(() => page.setViewportSize({ width: 1400, height: 900 }));
  await openProjectWith(studio, { nodes: [at('text', { mode: 'TEXT', prompt: '她回头' }, 0, 0)] });
  await page.evaluate(() => TavrelDeveloper?.document.setViewport({ x: 20, y: 10, zoom: 1 }));
  await shown('text').dblclick();
  await page.getByRole('toolbar', { name: '文字格式' }).getByRole('button', { name: '保存到资产库' }).click();
  await button(studio, '确认保存').click();
  await page.getByText('已保存到资产库').waitFor();
});

test('a node is renamed, resized and connected by hand', async () => {
  const nodes = [
    at('note', { mode: 'TEXT', prompt: '海风' }, 0, 0),
    at('next', { mode: 'IMAGE', configNode: true, name: '海边' }, 700, 0),
  ];
  await openProjectWith(studio, { nodes });
  await shown('note').getByText('未命名').click();
  await page.keyboard.insertText('图片3');
  await page.keyboard.press('Enter');
  await page.getByText('该名称与自动编号').waitFor();
  await page.getByLabel('节点名称').fill('海边');
  await page.keyboard.press('Enter');
  await page.getByText('已有同名节点「海边」').waitFor();
  await shown('note').getByText('未命名').click();
  await page.keyboard.insertText('旁白');
  await page.keyboard.press('Enter');
  await shown('note').getByText('旁白').waitFor();

  const { x, y, width, height } = (await shown('note').boundingBox()) ?? expect.fail();
  const zoom = width / 300;
  await drag(studio, [x + width - 6, y + height - 6], [x + width - 6 + 100 * zoom, y + 100]);
  await expect.poll(async () => (await stored('note'))?.style, patience).toEqual({ width: 400, height: 300 });

  const knob = [x + 418 * zoom, y + height / 2] as const;
  await page.mouse.move(...knob);
  await page.mouse.move(knob[0] + 30, knob[1] + 10, { steps: 4 });
  await page.locator('[data-magnet="following"]:hover').waitFor();
  await drag(studio, [knob[0] + 30, knob[1] + 10], [x + 850 * zoom, y + 60]);
  await expect
    .poll(async () => (await readDocument(studio)).connections, patience)
    .toMatchObject([{ source: 'note', target: 'next' }]);
});
