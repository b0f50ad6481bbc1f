/*
 * Runs the picture tools on a generated image and compares the files they write with what sharp
 * makes of the same source. A tool's result arrives as a new node connected to the picture, and
 * its file path is read from the stored document. Results are taken back with undo before the next
 * tool runs, because they are counted from zero each time. Exact operations are compared byte by
 * byte, and the others by size and by colours at chosen points.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Locator } from 'playwright';
import sharp, { type Sharp } from 'sharp';
import { beforeAll, expect, test } from 'vitest';
import type { CanvasNodeData } from '@/canvas/model/records';
import { toAssetUrl } from '@/common/assetUrl';
import { node } from '../builders/canvas';
import { button, drag, logIn, nodeOnCanvas, openProjectWith, patience, placeOn, readDocument } from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;
const originalPath = join(studio.folder, '四格.png');
const original = () => sharp(originalPath);
/**
 * A locator is looked up again at each use, so this one serves each project that openWith opens.
 */
const picture = nodeOnCanvas(studio, 'picture');
const [red, green, blue, clear] = [
  [200, 0, 0],
  [0, 200, 0],
  [0, 0, 200],
  [0, 0, 0, 0],
];
/**
 * The colour expected of marks and sketches that are drawn without choosing one.
 */
const pen = [239, 68, 68];

/** Red, green, blue and transparent quarters, with stripes of one pixel that no thumbnail has. */
beforeAll(async () => {
  const [width, height] = [1600, 1000];
  const pixels = Buffer.alloc(width * height * 4);
  for (let at = 0; at < width * height; at++) {
    const [x, y] = [at % width, Math.floor(at / width)];
    // The quarters run red and green above, blue and transparent below. Colours with three numbers
    // get an alpha of 255.
    const [r = 0, g = 0, b = 0, a = 255] = (y < 500 ? (x < 800 ? red : green) : x < 800 ? blue : clear) ?? [];
    // In the top 40 rows each odd column is white. Scaling would blur these stripes, so they show
    // whether a tool worked on the full image.
    pixels.set(y < 40 && x % 2 ? [255, 255, 255, 255] : [r, g, b, a], at * 4);
  }
  await sharp(pixels, { raw: { width, height, channels: 4 } }).toFile(originalPath);
  await logIn(studio);
});

async function openWith(data: CanvasNodeData = { name: '四格', image: toAssetUrl(originalPath) }) {
  await openProjectWith(studio, { nodes: [node('picture', data)] });
  // The click selects the node, which brings up the tools that the tests press next.
  await picture.click({ position: { x: 30, y: 60 } });
}

/**
 * Places are shares of the element's width and height, so they hold at whatever zoom the canvas
 * has.
 */
const dragOn = async (element: Locator, [x, y, toX, toY]: [number, number, number, number]) =>
  drag(studio, await placeOn(element, x, y), await placeOn(element, toX, toY));

/** After something was sorted, the page swallows clicks for 50 ms of its own timers. */
const clickable = () => page.evaluate(() => new Promise(resolve => setTimeout(resolve, 60)));

/** The files of the nodes that the picture feeds, once there are that many. */
async function results(count = 1): Promise<string[]> {
  async function saved() {
    const { nodes, connections } = await readDocument(studio);
    // Nodes count by their connection from the picture, and they count once their file is saved,
    // so a node still at work is passed over.
    const fed = connections.filter(({ source }) => source === 'picture').map(({ target }) => target);
    return nodes.flatMap(({ id, data }) =>
      fed.includes(id) && data.localFilePath ? String(data.localFilePath) : [],
    );
  }
  // The number has to match exactly. A result left from an earlier tool would make this wait run
  // out.
  await expect.poll(async () => (await saved()).length, patience).toBe(count);
  return saved();
}

/**
 * The view travels to new nodes, and for a card, which it lets be for a third of a second. A busy page is late with that, and
 * its own timers with it.
 */
const viewAtRest = () =>
  page.evaluate(async () => {
    const view = () => document.querySelector('.react-flow__viewport')?.getAttribute('style');
    // Two looks in a row must find the view unchanged, and a change starts the count again. A view
    // at rest takes 700 ms; one that moves before the second look takes 1400.
    for (let [last, looks] = [view(), 0]; looks < 2; looks++) {
      await new Promise(resolve => setTimeout(resolve, 350));
      if (view() !== last) [last, looks] = [view(), -1];
    }
  });

async function undoResults() {
  await page.keyboard.press('Control+z');
  // One undo has to take back a whole set of results, including the four slices of a grid.
  await expect.poll(async () => (await readDocument(studio)).connections).toEqual([]);
  await viewAtRest();
}

/** Saves the open editor, answers the file that it has written, and takes the node back. */
async function saveAndUndo(): Promise<string> {
  // Callers read the file after the undo, which therefore has to leave it on disk.
  await button(studio, '保存').click();
  const [file = ''] = await results();
  await undoResults();
  return file;
}

/**
 * Adding alpha gives both images four channels, without which equal pictures could differ in their
 * bytes.
 */
const raw = (image: Sharp) => image.ensureAlpha().raw().toBuffer({ resolveWithObject: true });

async function expectSamePixels(file: string, reference: Sharp) {
  const [made, wanted] = await Promise.all([raw(sharp(file)), raw(reference)]);
  // The size is compared first, since the raw bytes do not tell where a row ends.
  expect([made.info.width, made.info.height]).toEqual([wanted.info.width, wanted.info.height]);
  expect(made.data.equals(wanted.data)).toBe(true);
}

/** `colours` are at shares of the width and height. A JPEG may miss them by a little. */
async function expectPicture(file: string | Buffer, size: number[], colours: [number, number, number[]][]) {
  const { data, info } = await raw(sharp(file));
  // A third number in size is a tolerance in pixels. With 8, a side of 1594 is reported as the
  // wanted 1600 and passes, while 1590 stays as it is and fails with its real value.
  expect(
    [info.width, info.height].map((side, at) =>
      Math.abs(side - (size[at] ?? 0)) <= (size[2] ?? 0) ? size[at] : side,
    ),
  ).toEqual(size.slice(0, 2));
  for (const [x, y, [r = 0, g = 0, b = 0, a = 255]] of colours) {
    // Four bytes make a pixel. At 0.25, 0.25 of 1600 by 1000 this is (250 * 1600 + 400) * 4 =
    // 1601600.
    const at = (Math.round(y * info.height) * info.width + Math.round(x * info.width)) * 4;
    // A precision of -1 lets each channel be off by less than 5.
    expect([...data.subarray(at, at + 4)], `at ${x}, ${y}`).toEqual(
      [r, g, b, a].map(value => expect.closeTo(value, -1)),
    );
  }
}

async function useTool(name: string) {
  // Its left edge may lie below the rail, when the canvas has moved for results.
  await picture.click({ position: { x: 300, y: 60 } });
  await button(studio, name).click();
}

test('turning and mirroring keep every pixel, and a turned picture can be turned back', async () => {
  await openWith();
  await useTool('旋转与镜像');
  await button(studio, '向右旋转 90°').click();
  await button(studio, '水平镜像').click();
  // The turned image goes through a buffer because sharp mirrors before it rotates within one
  // pipeline, whatever the order of the calls.
  await expectSamePixels(await saveAndUndo(), sharp(await original().rotate(90).toBuffer()).flop());

  await useTool('旋转与镜像');
  const handle = await placeOn(button(studio, '拖动旋转').nth(1));
  // The handle moves from the top right corner to the middle of the right edge. The corner lies
  // atan(500 / 800) = 32° above that point as seen from the centre, so the picture turns clockwise
  // by 32°. Its frame grows to 1600 cos 32° + 1000 sin 32° = 1887 wide and 1696 high.
  await drag(studio, handle, await placeOn(picture, 1, 0.5));
  await page.getByText('32°').waitFor();
  await button(studio, '保存').click();
  const [turned = ''] = await results();
  await expectPicture(
    turned,
    [1887, 1696],
    [
      [0.02, 0.02, clear],
      [0.4, 0.2, red],
      [0.8, 0.5, green],
    ],
  );

  const opaque = join(studio.folder, 'turned.png');
  // Flattening fills the transparent quarter first, so that the corners left by the turn are the
  // transparent parts of the file.
  await sharp(await original().flatten().toBuffer())
    .rotate(20, { background: '#0000' })
    .toFile(opaque);
  await openWith({ image: toAssetUrl(opaque) });
  // No angle is entered before saving. The tool has to find the tilt of 20° itself and cut away
  // the corners, which is why the size may differ by 8 pixels.
  await button(studio, '旋转与镜像').click();
  await expectPicture(
    await saveAndUndo(),
    [1600, 1000, 8],
    [
      [0.02, 0.1, red],
      [0.98, 0.1, green],
      [0.02, 0.97, blue],
    ],
  );
});

test('resizing keeps transparency, and compressing puts white behind it', async () => {
  await openWith();
  await useTool('尺寸');
  await expect.poll(() => button(studio, '保存').getAttribute('title')).toBe('尺寸未变');
  // The width stops at the limit of 8192. The height entered afterwards decides, and the width
  // follows the proportions: 1600 * 250 / 1000 = 400.
  await page.getByLabel('宽', { exact: true }).fill('99999');
  await page.getByText('已达上限 8192，放大为插值').waitFor();
  await page.getByLabel('高', { exact: true }).fill('250');
  await expectPicture(
    await saveAndUndo(),
    [400, 250],
    [
      [0.25, 0.25, red],
      [0.75, 0.75, clear],
    ],
  );

  await useTool('压缩');
  // The promise is read while the editor is open and compared with the saved file below. Number
  // drops a closing zero, so 52.0 is expected as 52.
  const promised = await page.getByText(/压缩后 \d/).textContent();
  const file = await saveAndUndo();
  await expectPicture(
    file,
    [1600, 1000],
    [
      [0.25, 0.75, blue],
      [0.75, 0.75, [255, 255, 255]],
    ],
  );
  expect(promised).toBe(`压缩后 ${Number(((await readFile(file)).length / 1024).toFixed(1))} KB`);
});

test('marks land on the original, the eraser takes only them, and the keys are the editor’s', async () => {
  await openWith();
  await useTool('标注');
  const sheet = picture.locator('canvas');
  await dragOn(sheet, [0.1, 0.7, 0.9, 0.7]);
  await dragOn(sheet, [0.1, 0.9, 0.9, 0.9]);
  // Delete must not reach the canvas, where it would remove the node. The undo takes back the
  // second line, so the point at 0.75, 0.9 is clear again.
  await page.keyboard.press('Delete');
  await page.keyboard.press('Control+z');
  await button(studio, '橡皮擦').click();
  // The stroke crosses the remaining line at a quarter of the width. Blue has to show there again,
  // while the line stays at 0.4 and 0.75.
  await dragOn(sheet, [0.25, 0.6, 0.25, 0.8]);
  await button(studio, '形状').click();
  await page.getByRole('menuitemradio', { name: '箭头' }).click();
  await dragOn(sheet, [0.6, 0.4, 0.9, 0.2]);
  await button(studio, '文字').click();
  await page.mouse.click(...(await placeOn(sheet, 0.55, 0.1)));
  // The solid blocks give the text an area of full colour that a single pixel can be tested in.
  await page.keyboard.insertText('▇▇ 这里');
  await page.keyboard.press('Enter');
  // Clicking the text picks it, so black goes to the text and the line and arrow keep the colour
  // of the pen.
  await page.mouse.click(...(await placeOn(sheet, 0.57, 0.13)));
  await button(studio, '颜色').click();
  await button(studio, '颜色 #000000').click();
  const file = await saveAndUndo();
  await expectPicture(
    file,
    [1600, 1000],
    [
      [0.4, 0.7, pen],
      [0.75, 0.7, pen],
      [0.25, 0.7, blue],
      [0.75, 0.9, clear],
      [0.75, 0.3, pen],
      [0.565, 0.14, [0, 0, 0]],
    ],
  );
  // No mark reaches these top rows, so they must be identical to the source. A file made from a
  // thumbnail would lose the stripes.
  const stripes = { left: 0, top: 0, width: 1600, height: 40 };
  expect(
    (await raw(sharp(file).extract(stripes))).data.equals((await raw(original().extract(stripes))).data),
  ).toBe(true);
});

test('a sketch becomes its own node’s picture', async () => {
  await openWith({ configNode: true, mode: 'IMAGE' });
  await button(studio, '绘制草图').click();
  await dragOn(picture.locator('canvas'), [0.2, 0.5, 0.8, 0.5]);
  await button(studio, '保存').click();
  // The sketch fills the node itself, so it is looked for there and not among connected results.
  const data = async () => (await readDocument(studio)).nodes[0]?.data;
  await expect.poll(data, patience).toMatchObject({ fileName: '草图.png' });
  await expectPicture(
    String((await data())?.localFilePath),
    [1024, 1024],
    [
      [0.5, 0.5, pen],
      [0.5, 0.2, [255, 255, 255]],
    ],
  );
  // After the undo the node is empty again and offers the sketch button.
  await page.keyboard.press('Control+z');
  await button(studio, '绘制草图').waitFor();
});

test('slices are cut from the original: one, all, or merged in a new order', async () => {
  // Slices count row by row: 1 is the upper right, with left 800 and top 0, and 3 is the lower
  // right, with left 800 and top 500.
  const quarter = (at: number) =>
    original().extract({ left: (at % 2) * 800, top: at < 2 ? 0 : 500, width: 800, height: 500 });
  await openWith();
  await useTool('切分图片');
  await page.getByRole('menuitem', { name: '自由网格' }).click();
  // Passing over a larger grid first shows that the size clicked counts, not the largest one
  // touched.
  await button(studio, '3×5').hover();
  await button(studio, '2×2').click();
  for (const [at, file] of (await results(4)).entries()) await expectSamePixels(file, quarter(at));
  await undoResults();

  await useTool('切分图片');
  await page.getByRole('menuitem', { name: '4 宫格' }).click();
  await picture.getByRole('button', { name: '点击选中' }).first().click();
  const download = page.waitForEvent('download');
  // The search is limited to the toolbar of the slices, since the node's own toolbar can offer a
  // download as well.
  await page.getByRole('toolbar', { name: '切片' }).getByRole('button', { name: '下载' }).click();
  await expectSamePixels(await (await download).path(), quarter(0));
  await button(studio, '添加到画布').click();
  await expectSamePixels((await results())[0] ?? '', quarter(0));
  await undoResults();

  // The first slice is dropped on the second, which puts green on the left and red on the right.
  await dragOn(picture, [0.25, 0.25, 0.75, 0.25]);
  await clickable();
  await button(studio, '合成').click();
  await expectPicture(
    (await results())[0] ?? '',
    [1600, 1000],
    [
      [0.25, 0.25, green],
      [0.75, 0.25, red],
      [0.75, 0.75, clear],
    ],
  );
  await undoResults();
  await button(studio, '还原').click();

  await useTool('切分图片');
  await page.getByRole('menuitem', { name: '自由切分…' }).click();
  await button(studio, '添加竖线').click();
  await page.getByRole('slider', { name: '横线 1' }).press('ArrowDown');
  await button(studio, '确认切分').click();
  // The added vertical line makes three columns over two rows. The horizontal line was moved, so
  // the rows are uneven, and the merge must still give back each pixel of the source.
  await expect.poll(() => picture.getByRole('button', { name: '点击选中' }).count()).toBe(6);
  await button(studio, '合成').click();
  await expectSamePixels((await results())[0] ?? '', original());
});

test('a region goes into the console at full resolution', async () => {
  await openWith();
  await page.getByRole('button', { name: /^聚焦：/ }).click();
  // The canvas may still be making room for the node's card.
  await viewAtRest();
  // The region is half of each side, 800 by 500, and the square ratio reduces it to 500 by 500.
  await dragOn(picture, [0.25, 0.25, 0.75, 0.75]);
  await button(studio, '1:1').click();
  await button(studio, '确认').click();
  await button(studio, '返回画布').waitFor({ state: 'detached' });
  const pictures = page.getByRole('region', { name: '中控台' }).locator('img');
  const cropped = () =>
    pictures.evaluateAll(
      images =>
        (images as HTMLImageElement[]).find(
          ({ naturalWidth, naturalHeight }) => naturalWidth === 500 && naturalHeight === 500,
        )?.src ?? '',
    );
  await expect.poll(cropped, { timeout: 20_000 }).not.toBe('');
  // The page fetches the bytes, because the address is one that the page can resolve. They cross
  // to the test as a plain array.
  const shown = await page.evaluate(
    async address => [...new Uint8Array(await (await fetch(address)).arrayBuffer())],
    await cropped(),
  );
  const bytes = Buffer.from(shown);
  await expectPicture(
    bytes,
    [500, 500, 4],
    [
      [0.2, 0.2, red],
      [0.8, 0.2, green],
      [0.8, 0.8, [255, 255, 255]],
    ],
  );
});

test('the toolbar renames, is customised for good, and downloads and keeps the chosen picture', async () => {
  const other = join(studio.folder, 'other.png');
  await original().flip().toFile(other);
  // The file path names the flipped picture while the index selects the other one. A download that
  // followed the path would come out upside down and fail the comparison of pixels.
  await openWith({
    images: [other, originalPath].map(toAssetUrl),
    selectedImageIndex: 1,
    localFilePath: other,
  });
  await button(studio, '重命名').click();
  await page.keyboard.insertText('海报');
  await page.keyboard.press('Enter');
  await expect.poll(async () => (await readDocument(studio)).nodes[0]?.data.name).toBe('海报');

  await button(studio, '自定义工具栏').click();
  await button(studio, '取消固定压缩').click();
  await button(studio, '固定下载').click();
  const row = (name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true });
  const top = await placeOn(row('切分'));
  await row('下载').hover();
  await page.mouse.down();
  await page.mouse.move(...top, { steps: 5 });
  // The button is released once the other row has given way. Released sooner, the drag might end
  // before the order has changed.
  await expect.poll(async () => (await placeOn(row('切分')))[1]).toBeGreaterThan(top[1] + 20);
  await page.mouse.up();
  await clickable();
  await button(studio, '完成').click();
  const buttons = page.getByRole('toolbar', { name: '节点工具栏' }).getByRole('button');
  // Workbenches add tools of their own between these.
  const known = /^(下载|切分图片|标注|尺寸|压缩|自定义工具栏|重命名)$/;
  const names = () => buttons.evaluateAll(all => all.map(({ ariaLabel }) => ariaLabel ?? ''));
  await expect
    .poll(async () => (await names()).filter(name => known.test(name)))
    .toEqual(['下载', '切分图片', '标注', '尺寸', '自定义工具栏', '重命名']);
  // The stored setting is read as well, since the visible row alone would not show that the choice
  // lasts.
  expect(await page.evaluate(() => localStorage.orvex_node_toolbar_prefs)).toContain(
    '"hidden":["compress","save"]',
  );
  const download = page.waitForEvent('download');
  await button(studio, '下载').click();
  // The file takes its name from the new name of the node.
  expect((await download).suggestedFilename()).toBe('海报.png');
  await expectSamePixels(await (await download).path(), original());

  await button(studio, '自定义工具栏').click();
  await button(studio, '固定保存到资产库').click();
  await button(studio, '完成').click();
  await button(studio, '保存到资产库').click();
  // The preview has to be loaded in the dialog before the save is confirmed.
  await page.getByRole('dialog').locator('img').waitFor();
  await button(studio, '确认保存').click();
  await page.getByText('已保存到资产库').waitFor();
});
