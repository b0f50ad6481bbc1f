import { readFile } from 'node:fs/promises';
import sharp from 'sharp';
import { beforeAll, expect, test } from 'vitest';
import type { Box } from '@/canvas/model/geometry';
import { node } from '../builders/canvas';
import { newPicture } from './mediaFiles';
import { button, drag, logIn, openProjectWith, patience, readDocument, screenshot, sendEvent } from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;
const editor = page.getByRole('dialog', { name: '拼图' });

beforeAll(() => logIn(studio));

async function colorAt(image: string | Buffer, x: number, y: number) {
  const { data } = await sharp(image)
    .extract({ left: Math.round(x), top: Math.round(y), width: 1, height: 1 })
    .removeAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true });
  return [...data];
}

/** As far as two decoders agree. */
const near = (color: number[]) => color.map(value => expect.closeTo(value, -1.2));

async function savedCollage() {
  const saved = async () =>
    (await readDocument(studio)).nodes.filter(({ data }) => String(data.autoName).includes('拼图')).at(-1)
      ?.data;
  await button(studio, '插入画布').click();
  await editor.waitFor({ state: 'detached' });
  await expect.poll(saved, patience).toMatchObject({ localFilePath: expect.any(String) });
  return readFile(String((await saved())?.localFilePath));
}

test('nine pictures become a grid, and a turned picture on the free board is saved as the board shows it', async () => {
  const pictures = await Promise.all(
    Array.from({ length: 9 }, (_, at) => newPicture(studio, `图${at + 1}`, { width: 900, height: 600 })),
  );
  const nodes = pictures.map(({ url }, at) =>
    node(`p${at}`, { image: url, name: `图${at + 1}` }, { at: [(at % 3) * 320, Math.floor(at / 3) * 320] }),
  );
  await openProjectWith(studio, { nodes });
  await sendEvent(studio, 'orvex_open_collage_editor', { nodeIds: nodes.map(({ id }) => id) });
  await page.getByRole('button', { name: '格子 9, 已填充' }).waitFor();
  await screenshot(studio, 'collage-grid');
  const [last, first] = await Promise.all(
    [9, 1].map(number => page.getByRole('button', { name: `格子 ${number}, 已填充` }).boundingBox()),
  );
  if (last && first) await drag(studio, [last.x + 30, last.y + 30], [first.x + 30, first.y + 30]);
  const grid = await savedCollage();
  expect(await sharp(grid).metadata()).toMatchObject({ width: 1920, height: 1920, format: 'png' });
  // The first cell now shows the middle of the last picture.
  const corner = 23;
  expect(await colorAt(grid, corner + 30, corner + 30)).toEqual(
    near(await colorAt(pictures[8]?.path ?? '', 150 + 30, 30)),
  );
  expect(await colorAt(grid, corner - 10, corner - 10)).toEqual([255, 255, 255]);

  await sendEvent(studio, 'orvex_open_collage_editor', {});
  await editor.getByRole('button', { name: '自由' }).click();
  await editor.getByRole('button', { name: '16:9' }).click();
  await editor.getByRole('button', { name: '图3', exact: true }).click();
  const board = page.locator('.upper-canvas');
  await expect.poll(() => button(studio, '删除选中').isEnabled()).toBe(true);
  const { x, y, width, height } = (await board.boundingBox()) as Box;
  const zoom = Math.min((width - 100) / 1920, (height - 100) / 1080, 0.5);
  const [middle, centre] = [x + width / 2, y + height / 2];
  // The first picture lies in the corner.
  await drag(studio, [middle - 660 * zoom, centre - 330 * zoom], [middle, centre]);
  await drag(studio, [middle, centre], [middle + 200, centre]);
  await page.keyboard.press('Control+z');
  // The handle that turns it stands above the picture, which is 396 pixels high.
  const handle = 198 * zoom + 40;
  await drag(studio, [middle, centre - handle], [middle + handle, centre - handle / 2]);
  await page.mouse.click(middle, centre + 500 * zoom);
  await expect.poll(() => button(studio, '删除选中').isEnabled()).toBe(false);
  const paper = {
    x: Math.round(middle - 960 * zoom),
    y: Math.round(centre - 540 * zoom),
    width: Math.floor(1920 * zoom),
    height: Math.floor(1080 * zoom),
  };
  const shown = await page.screenshot({ clip: paper });
  const free = await savedCollage();
  expect(await sharp(free).metadata()).toMatchObject({ width: 1920, height: 1080 });
  const pixels = (image: Buffer) =>
    sharp(image).resize(160, 90, { fit: 'fill' }).removeAlpha().raw().toBuffer();
  const [onBoard, inFile] = [await pixels(shown), await pixels(free)];
  const difference = onBoard.reduce((sum, value, at) => sum + Math.abs(value - (inFile[at] ?? 0)), 0);
  expect(difference / onBoard.length).toBeLessThan(3);
  // It has been turned: it covers what lay above its edge.
  expect(await colorAt(free, 960, 540 - 230)).not.toEqual([255, 255, 255]);
});
