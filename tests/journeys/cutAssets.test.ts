/** The editor's asset panel: media from every source, and what its other tabs add to the cut. */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { node } from '@tests/builders/canvas';
import { imageClip } from '@tests/builders/cut';
import type { Frame, Locator } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { listElements } from '@/videoEditor/model/tracks';
import { chooseAssetTab, closeCut, cutPanel, cutToast, fillCut, openCut, readCut } from './cutSteps';
import { newFilm, newPicture, newSound } from './mediaFiles';
import {
  button,
  chooseFiles,
  menuRow,
  nodeOnCanvas,
  openProjectWith,
  patience,
  screenshot,
  switchTheme,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;
const [picture, badge, film, sound] = await Promise.all([
  newPicture(studio, '海边'),
  newPicture(studio, '徽章', { width: 200, height: 100 }),
  newFilm(studio, '浪'),
  newSound(studio, '旁白'),
]);
let editor: Frame;

const panel = () => cutPanel(editor, '素材面板');
const control = (name: string | RegExp, within: Locator = panel()) =>
  within.getByRole('button', { name, exact: true });
const card = (name: string | RegExp, within = panel()) => within.getByRole('figure', { name, exact: true });
const add = (target: Locator) => control('添加到时间线', target).click();
const dialog = () => editor.getByRole('dialog').or(editor.getByRole('alertdialog'));
const listed = () => panel().getByRole('option').locator('figcaption').allTextContents();
const elements = async () => listElements((await readCut(editor)).tracks).map(({ element }) => element);

async function importMenuRow(name: string) {
  await control('导入').click();
  return editor.getByRole('menuitem', { name });
}

async function junk(name: string) {
  const path = join(studio.folder, name);
  await writeFile(path, 'not a medium');
  return path;
}

/** Answers the cut after the edit, which one undo takes back. */
async function inOneStep(edit: () => Promise<unknown>) {
  const tracks = async () => (await readCut(editor)).tracks;
  const before = await tracks();
  await edit();
  await expect.poll(tracks, patience).not.toEqual(before);
  const after = { tracks: await tracks(), elements: await elements() };
  await page.keyboard.press('Control+z');
  await expect.poll(tracks, patience).toEqual(before);
  await page.keyboard.press('Control+Shift+z');
  await expect.poll(tracks, patience).toEqual(after.tracks);
  return after;
}

test('media come from the canvas, the disk and the library; bad files are named and the others come in', async () => {
  await openProjectWith(studio, {
    nodes: [
      node('picture', { mode: 'IMAGE', image: picture.url, name: '海边' }),
      node('film', { mode: 'VIDEO', video: film.url, name: '浪' }, { at: [700, 0] }),
      node(
        'lost',
        { mode: 'VIDEO', video: film.url.replace('.mp4', '-gone.mp4'), name: '丢失' },
        { at: [1400, 0] },
      ),
    ],
    viewport: { x: 100, y: 200, zoom: 0.5 },
  });
  await nodeOnCanvas(studio, 'picture').click();
  editor = await openCut(studio);
  await expect.poll(listed, patience).toEqual(['海边.png']);

  await (await importMenuRow('从画布')).click();
  await dialog().getByRole('checkbox', { name: '丢失' }).click();
  await control('导入 1', dialog()).click();
  await cutToast(editor, /无法从画布读取所选素材：.*丢失/).waitFor();
  await dialog().getByRole('checkbox', { name: '浪' }).click();
  await screenshot(studio, 'assets-canvas');
  await control('导入 2', dialog()).click();
  await cutToast(editor, /有 1 个素材无法读取，已跳过：.*丢失/).waitFor();
  await dialog().waitFor({ state: 'detached' });

  await chooseFiles(
    await importMenuRow('从本地'),
    await junk('坏图.png'),
    await junk('说明.xyz'),
    sound.path,
  );
  await cutToast(editor, '处理 坏图.png 失败').waitFor();
  await cutToast(editor, '不支持的文件类型：说明.xyz').waitFor();
  await expect.poll(listed, patience).toEqual(['海边.png', '浪.mp4', '旁白.mp3']);
  await screenshot(studio, 'assets-media');

  await card('海边.png').click({ button: 'right' });
  await editor.getByRole('menuitem', { name: '重命名' }).click();
  await dialog().getByLabel('新名称').fill('黄昏');
  await page.keyboard.press('Enter');
  await card('黄昏').waitFor();

  await closeCut(studio);
  await nodeOnCanvas(studio, 'film').click({ button: 'right', position: { x: 40, y: 20 } });
  await menuRow(studio, '保存到资产库').click();
  await page.getByLabel('资产名称').fill('夜航');
  await button(studio, '确认保存').click();
  await page.getByLabel('资产名称').waitFor({ state: 'detached' });
  // The cut holds this node's picture under another name, so it doesn't come in again.
  await nodeOnCanvas(studio, 'picture').click();
  editor = await openCut(studio);
  await (await importMenuRow('从资产库')).click();
  await dialog().getByRole('checkbox').click();
  await control('导入 1', dialog()).click();
  await dialog().waitFor({ state: 'detached' });
  expect((await readCut(editor)).assets.map(({ type }) => type).sort()).toEqual([
    'audio',
    'image',
    'video',
    'video',
  ]);
});

test('media are searched, dragged to the timeline, deleted together with their clips, and pasted', async () => {
  await control('切换到列表视图').click();
  await card('黄昏').locator('[draggable=true]').dragTo(cutPanel(editor, '时间线面板'));
  await expect.poll(elements, patience).toMatchObject([{ type: 'image', name: '黄昏' }]);
  await screenshot(studio, 'assets-strips');

  await panel().getByLabel('搜索文件名').fill(' MP3 ');
  expect(await listed()).toEqual(['旁白.mp3']);
  await panel().getByLabel('搜索文件名').fill('');
  await card('黄昏').click();
  await card('旁白.mp3').click({ modifiers: ['Control'] });
  await card('黄昏').click({ button: 'right' });
  await editor.getByRole('menuitem', { name: '删除 2 项素材' }).click();
  expect([(await listed()).length, await elements()]).toEqual([2, []]);

  await editor.evaluate(
    bytes => {
      const clipboardData = new DataTransfer();
      for (const name of ['合同.pdf', '截图.png'])
        clipboardData.items.add(new File([new Uint8Array(bytes)], name));
      dispatchEvent(new ClipboardEvent('paste', { clipboardData }));
    },
    [...(await readFile(badge.path))],
  );
  await cutToast(editor, '不支持的文件类型：合同.pdf').waitFor();
  await expect.poll(elements, patience).toMatchObject([{ name: '截图.png' }]);
});

/** The preview's colour at a spot, given in shares of its width and height. */
const previewColour = (x = 0.5, y = 0.5) =>
  cutPanel(editor, '预览面板')
    .locator('canvas')
    .first()
    .evaluate(
      (canvas: HTMLCanvasElement, { x, y }) => {
        const ctx = new OffscreenCanvas(1, 1).getContext('2d');
        ctx?.drawImage(canvas, Math.round(-x * canvas.width), Math.round(-y * canvas.height));
        return [...(ctx?.getImageData(0, 0, 1, 1).data.slice(0, 3) ?? [])];
      },
      { x, y },
    );
const previewCentre = () => previewColour();

/** Each of red, green and blue as none (0), about half (1) or full (2): at the left edge, then at the right. */
const previewEdges = async () =>
  [await previewColour(0.02, 0.05), await previewColour(0.98, 0.05)]
    .map(colour => colour.map(level => (level < 25 ? 0 : level > 230 ? 2 : 1)).join(''))
    .join(' ');

async function flatPicture(background: string) {
  const path = join(studio.folder, `${background}.png`);
  await sharp({ create: { width: 64, height: 36, channels: 3, background } }).toFile(path);
  return { path, url: '' };
}

/** Red, then blue, with the playhead on their seam. */
async function cutOfTwoColours() {
  await fillCut(editor, {
    settings: { canvasSize: { width: 640, height: 360 } },
    main: [
      imageClip('a', { length: 2, mediaId: 'red' }),
      imageClip('b', { at: 2, length: 2, mediaId: 'blue' }),
    ],
  });
  await page.keyboard.press('Home');
  await page.keyboard.press('ArrowDown');
  await expect.poll(previewEdges, patience).toBe('002 002');
}

/** Onto the blue clip, that far from its start. */
const dragToBlue = (source: Locator, x: number) =>
  source.locator('[draggable=true]').dragTo(cutPanel(editor, '时间线面板').locator('[data-element-id=b]'), {
    targetPosition: { x, y: 20 },
    force: true,
  });

test('transitions, effects and texts are added in one step each, and the preview follows', async () => {
  await fillCut(editor, { media: { red: await flatPicture('red'), blue: await flatPicture('blue') } });
  await chooseAssetTab(editor, '转场');
  await add(card('叠化'));
  await cutToast(editor, '请把播放头放在两个片段的接缝处').waitFor();
  await chooseAssetTab(editor, '特效');
  await add(card('反色'));
  await cutToast(editor, '请先选中一个画面元素').waitFor();
  const tiles = () =>
    panel()
      .locator('canvas')
      .evaluateAll(all => all.map(tile => (tile as HTMLCanvasElement).toDataURL()));
  await expect.poll(async () => new Set(await tiles()).size, patience).toBe(5);

  async function addToSelected(target: Locator) {
    await cutPanel(editor, '时间线面板').locator('[data-element-id=b]').click();
    await add(target);
  }
  const edits: [tab: string, edit: () => Promise<unknown>, edges: string][] = [
    ['转场', () => add(card('叠化')), '101 101'],
    ['转场', () => dragToBlue(card('向左划像'), 2), '200 002'],
    ['特效', () => add(card('暗角')), '001 001'],
    ['特效', () => dragToBlue(card('反色'), 40), '220 220'],
    ['特效', () => addToSelected(card('反色')), '220 220'],
  ];
  for (const [tab, edit, edges] of edits) {
    await cutOfTwoColours();
    await chooseAssetTab(editor, tab);
    await inOneStep(edit);
    await expect.poll(previewEdges, patience).toBe(edges);
  }
  await screenshot(studio, 'assets-effects');

  // An asset that is being looked at makes way for the cut.
  await cutOfTwoColours();
  await switchTheme(studio, 'light');
  await chooseAssetTab(editor, '素材');
  await card('red.png').click();
  await chooseAssetTab(editor, '文字');
  const added = await inOneStep(() => add(card('白底标签')));
  expect(added.elements[0]?.params).toMatchObject({ content: '标签', 'transform.positionY': -144 });
  // The label's white, left of its letters; the label leaves the picture's edges alone.
  await expect.poll(() => previewColour(0.1, 0.1), patience).toEqual([255, 255, 255]);
  expect(await previewEdges()).toBe('002 002');
  expect(await editor.getByRole('region', { name: '素材预览' }).count()).toBe(0);
  await screenshot(studio, 'assets-text');
});

test('stickers show in the preview, and one of the user’s own no longer once it is deleted', async () => {
  await fillCut(editor, {});
  await chooseAssetTab(editor, '贴纸');
  const flag = await inOneStep(() => add(card('日本')));
  expect(flag.elements).toMatchObject([{ stickerId: 'flags:JP', intrinsicWidth: 640, intrinsicHeight: 480 }]);
  const red = [0xbc, 0x00, 0x2d];
  await expect.poll(previewCentre, patience).toEqual(red);
  await card('JP', panel().getByRole('region', { name: '最近使用' })).waitFor();
  await screenshot(studio, 'assets-stickers');

  await fillCut(editor, {});
  await panel().getByRole('tab', { name: '我的' }).click();
  await panel().getByText('我的分类下暂无可用贴纸。').waitFor();
  await chooseFiles(control('导入贴纸'), await junk('坏贴纸.png'), badge.path);
  await cutToast(editor, '「坏贴纸.png」无法作为图片打开').waitFor();
  await add(card('徽章'));
  await expect
    .poll(async () => [red, [0, 0, 0]].map(String).includes(String(await previewCentre())), patience)
    .toBe(false);
  await control('删除贴纸 徽章').click();
  await control('删除', dialog()).click();
  await expect.poll(previewCentre, patience).toEqual([0, 0, 0]);

  await panel().getByRole('tab', { name: '形状' }).click();
  expect((await inOneStep(() => add(card('星形')))).elements.map(({ type }) => type)).toContain('graphic');
  await expect.poll(previewCentre, patience).toEqual([255, 255, 255]);
  await screenshot(studio, 'assets-shapes');
});

test('sounds are paged, searched, saved and added', async () => {
  await switchTheme(studio, 'dark');
  await page.setViewportSize({ width: 960, height: 600 });
  await fillCut(editor, {});
  await chooseAssetTab(editor, '音效');
  const rows = panel().getByRole('listitem');
  await rows.nth(19).scrollIntoViewIfNeeded();
  await expect.poll(() => rows.count(), patience).toBe(24);

  await panel().getByLabel('搜索音效').fill('自然');
  await expect.poll(() => rows.count(), patience).toBe(2);
  const waves = rows.filter({ hasText: '海浪' });
  await control('收藏音效', waves).click();
  await control('从收藏移除', waves).waitFor();
  expect((await inOneStep(() => add(waves))).elements).toMatchObject([
    { name: '海浪', sourceUrl: './sounds/waves.wav' },
  ]);
  await screenshot(studio, 'assets-sounds');

  await panel().getByLabel('搜索音效').fill('');
  await rows.last().scrollIntoViewIfNeeded();
  expect(await rows.count()).toBe(24);
  await panel().getByRole('tab', { name: '已收藏' }).click();
  await control('清空全部').click();
  await control('清空全部音效', dialog()).click();
  await panel().getByText('暂无收藏音效').waitFor();
  await chooseAssetTab(editor, '素材');
  await screenshot(studio, 'assets-narrow');
});
