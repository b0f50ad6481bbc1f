/** The browser edition without what Safari lacks, on a Mac and a slow line, with media that only the cloud has. */
import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { newFilm, newPicture } from './mediaFiles';
import {
  addText,
  button,
  goHome,
  logIn,
  menuRow,
  newProject,
  openProject,
  patience,
  sandboxRequests,
} from './steps';
import { newBrowserProfile, startBothEditions } from './studio';

/**
 * Started once while the file loads, so the tests below share it and build on each other in order:
 * the first one fills the project that the later ones open.
 */
const { sandbox, webAddress, folder } = await startBothEditions();

/** As text, since workers get it too. */
const asSafari = `
  for (const name of ['requestIdleCallback', 'cancelIdleCallback', 'scheduler', 'EyeDropper', 'ImageDecoder',
    'AudioDecoder', 'AudioEncoder', 'MediaStreamTrackProcessor', 'showSaveFilePicker', 'showOpenFilePicker'])
    Reflect.deleteProperty(globalThis, name);
  for (const name of ['CanvasRenderingContext2D', 'OffscreenCanvasRenderingContext2D'])
    Reflect.deleteProperty(globalThis[name]?.prototype ?? {}, 'filter');
  Reflect.deleteProperty(globalThis.FileSystemFileHandle?.prototype ?? {}, 'createWritable');
`;
/**
 * Goes between single quotes in an init script below, so the text itself must not hold one.
 */
const userAgent =
  'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 Version/17.4 Safari/605.1.15';

/**
 * The init scripts run in each new document before the page's own code, so the studio meets the
 * missing features already at its first check.
 */
async function openSafari(): Promise<Page> {
  const context = await newBrowserProfile();
  await context.addInitScript(asSafari);
  await context.addInitScript(`Object.defineProperty(navigator, 'userAgent', { value: '${userAgent}' })`);
  // Init scripts don't reach workers, so a script whose address fits this pattern is fetched and
  // answered with the removals put in front of its own text. Without that a worker would still
  // find the decoders.
  await context.route('**/*worker*.js', async route => {
    const response = await route.fetch();
    // Passing the response along keeps its status and headers, and just the body is replaced.
    await route.fulfill({ response, body: asSafari + (await response.text()) });
  });
  return context.newPage();
}

const page = await openSafari();
const safari = { page, sandbox };

/**
 * A drop needs a DataTransfer with a real File, which can only be made inside the page. Arguments
 * to evaluate are serialized, so the bytes cross over as base64 and become a blob again through a
 * data address. The height is fixed at 400, so callers keep two files apart by x.
 */
async function dropOnCanvas(target: Page, path: string, type: string, x: number) {
  const bytes = (await readFile(path)).toString('base64');
  await target.locator('.react-flow__pane').evaluate(
    async (pane, { bytes, name, type, x }) => {
      const blob = await (await fetch(`data:${type};base64,${bytes}`)).blob();
      const dataTransfer = new DataTransfer();
      dataTransfer.items.add(new File([blob], name, { type }));
      const place = { clientX: x, clientY: 400, bubbles: true, cancelable: true, dataTransfer };
      for (const event of ['dragenter', 'dragover', 'drop']) pane.dispatchEvent(new DragEvent(event, place));
    },
    { bytes, name: path.split('/').at(-1) ?? '', type, x },
  );
}

const film = page.locator('.react-flow__node', { has: page.locator('[data-kind="video"], video') });
/**
 * Gives back the poll, so the caller has to await the matcher. The duration is NaN until the
 * metadata has loaded, which fails the match and leads to another try; 2.96 seconds would round to
 * 3.
 */
const lengthOf = (video: ReturnType<Page['locator']>) =>
  expect.poll(() => video.evaluate((element: HTMLVideoElement) => Math.round(element.duration)), patience);

// Uses a browser profile of its own, so the page of the later tests has no local copy of these
// files and must get them from the cloud.
test('another browser brings a film and a picture into the cloud', async () => {
  const maker = { page: await (await newBrowserProfile()).newPage(), sandbox };
  await maker.page.goto(webAddress);
  await logIn(maker);
  await newProject(maker, '海边');
  await dropOnCanvas(maker.page, (await newFilm({ folder }, '浪')).path, 'video/mp4', 400);
  await maker.page.locator('.react-flow__node').first().waitFor();
  await dropOnCanvas(maker.page, (await newPicture({ folder }, '沙')).path, 'image/png', 1000);
  await maker.page.locator('.react-flow__node').nth(1).waitFor();
  // At least two reports must have arrived before the page closes, since closing it would cut off
  // what is still being sent.
  await expect
    .poll(async () => (await sandboxRequests(maker, '/api/storage/media/report')).length, patience)
    .toBeGreaterThan(1);
  await goHome(maker);
  await maker.page.close();
});

test('the studio starts, and a film of the cloud plays in every tool', async () => {
  await page.goto(webAddress);
  // Proves that the removals took effect; otherwise the tests could pass in a browser that still
  // has everything. With typeof, a missing name gives 'undefined' instead of throwing.
  expect(await page.evaluate(() => typeof requestIdleCallback)).toBe('undefined');
  await logIn(safari);
  await openProject(safari, '海边');
  await film.dblclick();
  const preview = page.getByRole('dialog', { name: '预览' });
  await lengthOf(preview.locator('video')).toBe(3);
  await page.keyboard.press('Escape');

  await film.click();
  await button(safari, '编辑视频（抽帧/切分）').click();
  const editor = page.getByRole('dialog', { name: '编辑视频' });
  await lengthOf(editor.locator('video')).toBe(3);
  await page.keyboard.press('Escape');
  await editor.waitFor({ state: 'detached' });

  await button(safari, '抽帧').hover();
  // A key press leaves the mouse where it is, so the menu that opened by hovering isn't left on
  // the way to its row.
  await menuRow(safari, '自由抽帧…').press('Enter');
  const extractor = page.getByRole('dialog', { name: '抽帧' });
  await lengthOf(extractor.locator('video')).toBe(3);
  await extractor.getByRole('button', { name: '抽取此帧' }).click();
  await page.getByText(/^已抽取/).waitFor();

  await film.click({ button: 'right' });
  await menuRow(safari, '保存到资产库').click();
  await page.getByLabel('资产名称').fill('海浪');
  await button(safari, '确认保存').click();
  await button(safari, '资产库').click();
  const library = page.getByRole('dialog', { name: '资产管理' });
  await library.getByRole('listitem', { name: '海浪' }).dblclick();
  const asset = page.getByRole('dialog', { name: '海浪' });
  await lengthOf(asset.locator('video')).toBe(3);
  await asset.getByRole('button', { name: '关闭' }).click();
  await library.getByRole('button', { name: '关闭' }).click();
  await library.waitFor({ state: 'detached' });
});

test('a graded picture keeps its colours', async () => {
  const picture = (title: string) =>
    page.locator('.react-flow__node', { hasText: title }).locator('img').first();
  // Averages all four channels, alpha included: an opaque, even grey of 100 gives (3 × 100 + 255)
  // / 4 = 138.75. Both pictures are drawn to the same 64 × 36, so their own sizes don't matter.
  const brightness = (title: string) =>
    picture(title).evaluate((image: HTMLImageElement) => {
      const context = new OffscreenCanvas(64, 36).getContext('2d') as OffscreenCanvasRenderingContext2D;
      context.drawImage(image, 0, 0, 64, 36);
      const { data } = context.getImageData(0, 0, 64, 36);
      return data.reduce((sum, value) => sum + value, 0) / data.length;
    });
  await picture('沙.png').click();
  await button(safari, '调色').click();
  const tool = page.getByRole('region', { name: '调色' });
  await tool.getByRole('slider', { name: '曝光' }).press('End');
  await tool.getByRole('button', { name: '应用' }).click();
  await page.getByText('调色结果已添加到画布').waitFor();
  const before = await brightness('沙.png');
  // Polled, because an image that hasn't loaded yet draws nothing and would count as 0. As alpha
  // stays at 255, a rise of 10 in this average means about 13 in the colours.
  await expect.poll(() => brightness('调色 · 沙'), patience).toBeGreaterThan(before + 10);
});

test('⌘ and dragging selects, and a pinch zooms the canvas', async () => {
  const selected = page.locator('.react-flow__node.selected');
  await page.mouse.click(1290, 580);
  await expect.poll(() => selected.count()).toBe(0);
  // The key goes down before the mouse button and comes up after it, so the whole drag counts as
  // one with ⌘. It runs from the lower right to the upper left, around the nodes.
  await page.keyboard.down('Meta');
  await page.mouse.move(1290, 580);
  await page.mouse.down();
  await page.mouse.move(235, 195, { steps: 5 });
  await page.mouse.up();
  await page.keyboard.up('Meta');
  await expect.poll(() => selected.count()).toBeGreaterThan(1);

  const zoom = () =>
    page
      .locator('.react-flow__viewport')
      .evaluate(element => new DOMMatrix(getComputedStyle(element).transform).a);
  const before = await zoom();
  await page.locator('.react-flow__pane').evaluate(pane => {
    // Gesture events are Safari's own, so plain events get the fields assigned. The scale is
    // relative to the start of the gesture, hence first 1 and then 0.8, in the order of the
    // object's keys.
    for (const [type, scale] of Object.entries({ gesturestart: 1, gesturechange: 0.8 })) {
      const event = new Event(type, { bubbles: true, cancelable: true });
      pane.dispatchEvent(Object.assign(event, { scale, clientX: 700, clientY: 400 }));
    }
  });
  // A zoom of 1 must become 0.8, give or take less than 0.005.
  await expect.poll(zoom).toBeCloseTo(before * 0.8, 2);
});

test('on a slow line the home need not wait for the upload', async () => {
  // The promise runs its function at once, so the real release is in place before the route can
  // hold back a commit.
  let release = () => {};
  const isFree = new Promise<void>(resolve => {
    release = resolve;
  });
  await page.route('**/commit', route => isFree.then(() => route.continue()));
  await addText(safari, '浪很大');
  await button(safari, '返回首页').click();
  await button(safari, '直接返回，稍后自动上传').click();
  await page.getByLabel('搜索项目…').waitFor();
  // Listens before the release, or the answer could pass unnoticed.
  const commit = page.waitForResponse('**/commit');
  release();
  expect((await commit).ok()).toBe(true);
  await openProject(safari, '海边');
  await page.locator('.react-flow__node').getByText('浪很大').waitFor();
});
