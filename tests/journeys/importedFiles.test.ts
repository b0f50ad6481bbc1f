/*
 * Takes a photo, a film and a sound recording, made to resemble a phone's files, through the
 * studio: import, display, download, an order to a model and an export from the film editor. The
 * second test works on the nodes that the first leaves on the canvas, so the two must run in this
 * order and can't be run apart. Colours and probed formats are compared along the way, since a
 * file can arrive and still be turned, tinted or taken for the wrong kind.
 */
import { readFile } from 'node:fs/promises';
import { extname } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CanvasNodeData } from '@/canvas/model/records';
import { colourTags } from '@/host/media/colours';
import { openMediaHost } from '../builders/hostMedia';
import { expectShownColour } from '../builders/shownColour';
import { closeCut, cutPanel, openCut, requestExport } from './cutSteps';
import { keep } from './mediaFiles';
import {
  button,
  chooseFiles,
  chooseInProjectMenu,
  logIn,
  menuRow,
  nodeOnCanvas,
  openProjectWith,
  patience,
  pressRun,
  readDocument,
  sandboxTasks,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;
const media = openMediaHost();
beforeAll(() => logIn(studio));
afterAll(media.close);

/** As phones store an upright photo: lying, with a note to turn it. */
function turned(jpeg: Buffer): Buffer {
  const note = Buffer.from('ffe100224578696600004d4d002a000000080001011200030000000100060000', 'hex');
  // The note goes directly behind the JPEG's first two bytes, its start marker, which must stay in
  // front. The picture data itself isn't turned.
  return Buffer.concat([jpeg.subarray(0, 2), note, Buffer.alloc(4), jpeg.subarray(2)]);
}

/** The colour in the middle of the upper half of a node's picture. */
const colourOf = (nodeId: string) =>
  nodeOnCanvas(studio, nodeId)
    .locator('img')
    .first()
    .evaluate(async (image: HTMLImageElement) => {
      await image.decode();
      const context = new OffscreenCanvas(1, 1).getContext('2d') as OffscreenCanvasRenderingContext2D;
      // Takes a single pixel at half the width and a quarter of the height.
      context.drawImage(image, image.naturalWidth / 2, image.naturalHeight / 4, 1, 1, 0, 0, 1, 1);
      // Steps of 32 absorb the small losses of compression: red 0xc02020 is 192, 32, 32 and gives
      // [6, 1, 1]; green 0x00c040 gives [0, 6, 2].
      return [...context.getImageData(0, 0, 1, 1).data].slice(0, 3).map(part => Math.round(part / 32));
    });

test('a phone’s files come in upright, with their colours and as what they are, and leave under a right name', async () => {
  // Red on the left and blue on the right make a lying picture of 640x480. Turned upright its
  // upper half is red, so the colour check also notices a wrong turn.
  const half = 'color=0xc02020:s=320x480[a];color=0x2020c0:s=320x480[b];[a][b]hstack';
  const lying = await readFile(media.make('lying.jpg', [half], '-frames:v 1 -update 1'));
  const photo = await keep(studio, '照片 #1.jpg', turned(lying));
  const green = 'color=0x00c040:s=1280x720:r=5:d=2,scale=out_color_matrix=bt709,format=yuv420p';
  const film = await keep(
    studio,
    '镜头 #2.mp4',
    await readFile(media.make('film.mp4', [green], colourTags.join(' '))),
  );
  // An MP4 that holds sound only: it must become an audio node, although its name looks like a
  // film's.
  const voice = await keep(studio, '录音.mp4', await readFile(media.make('voice.mp4', ['sine=d=2'])));
  await openProjectWith(studio, { nodes: [] });
  await page.mouse.dblclick(300, 300);
  await chooseFiles(menuRow(studio, '上传图片/视频'), photo.path, film.path, voice.path);

  const all = async () => (await readDocument(studio)).nodes;
  const dataOf = async () => (await all()).map(({ data }) => data as CanvasNodeData);
  const done = { localFilePath: expect.any(String) };
  await expect
    .poll(dataOf, patience)
    .toMatchObject([{ ...done, image: expect.any(String) }, { ...done, video: expect.any(String) }, done]);
  const [photoId = '', filmId = ''] = (await all()).map(({ id }) => id);
  expect((await dataOf()).at(-1)?.audio).toEqual(expect.any(String));
  // If the node has no box, both sizes fall back to 0 and the comparison fails, as it should.
  const { width = 0, height = 0 } = (await nodeOnCanvas(studio, photoId).boundingBox()) ?? {};
  expect(height).toBeGreaterThan(width);
  await expect.poll(() => colourOf(photoId), patience).toEqual([6, 1, 1]);
  await expect.poll(() => colourOf(filmId), patience).toEqual([0, 6, 2]);

  // The wait begins before the click, or a quick download could be missed.
  const saving = page.waitForEvent('download');
  await nodeOnCanvas(studio, photoId).click({ button: 'right' });
  await menuRow(studio, '下载').click();
  const saved = await saving;
  expect(saved.suggestedFilename()).toMatch(/\.jpg$/);
  // Byte for byte the file that was chosen: the download is not a re-encoded picture, so the
  // turning note is still in it.
  expect(await readFile(await saved.path())).toEqual(await readFile(photo.path));

  await chooseInProjectMenu(studio, '导出项目 (JSON)');
  await page.getByText('JSON 文件不包含素材').waitFor();
  await button(studio, '取消').click();
});

test('the same files reach a model as what they are, and make one film in the film editor', async () => {
  // The click moves the focus to the canvas, so that Control+a selects the nodes there. All three
  // then serve as inputs of the order.
  await page.locator('.react-flow__pane').click({ position: { x: 300, y: 40 } });
  await page.keyboard.press('Control+a');
  const bar = page.getByRole('region', { name: '中控台' });
  await bar.locator('[data-menu="mode"]').click();
  await page.getByRole('menuitemradio', { name: '视频' }).click();
  await bar.locator('[data-menu="model"]').click();
  await page.getByRole('menuitem', { name: /^万相/ }).click();
  await page.getByRole('menuitemradio', { name: /^万相 3.0/ }).click();
  await bar.locator('[contenteditable="true"]').click();
  await page.keyboard.insertText('他在海边说话');
  await pressRun(studio);
  await expect.poll(async () => (await sandboxTasks(studio)).length, patience).toBe(1);
  const order = JSON.stringify((await sandboxTasks(studio))[0]?.body);
  // Every address in the order is fetched and probed, so the check covers the bytes a model would
  // get and not just their names. The photo must arrive as 480x640, already upright, and the
  // recording as .m4a.
  const fetched = (order.match(/http[^"]+/g) ?? []).map(async address => {
    const bytes = await (await fetch(address)).arrayBuffer();
    return `${extname(address)} ${media.probe(new Uint8Array(bytes))}`;
  });
  expect(await Promise.all(fetched)).toEqual([
    expect.stringMatching(/^\.jpg mjpeg 480x640/),
    '.mp4 h264 1280x720 2s',
    '.m4a aac 2s',
  ]);

  const editor = await openCut(studio);
  const panel = cutPanel(editor, '素材面板');
  // The order of adding matters for the colours checked at the end: the film of 2 s goes first and
  // the photo follows it.
  for (const name of ['镜头 #2.mp4', '照片 #1.jpg', '录音.m4a'])
    await panel.getByRole('figure', { name }).getByRole('button', { name: '添加到时间线' }).click();
  await requestExport(studio);
  const dialog = editor.getByRole('dialog', { name: '导出项目' });
  await dialog.getByRole('button', { name: '导出', exact: true }).click();
  await dialog.waitFor({ state: 'detached', timeout: 180_000 });
  await closeCut(studio);
  // The exported film is expected as the newest node, the last in the document.
  const film = (await readDocument(studio)).nodes.at(-1)?.data as CanvasNodeData | undefined;
  const path = film?.localFilePath ?? '';
  expect(media.probe(path)).toBe('h264 1280x720+aac 7s');
  // Second 1 lies within the green film and second 5 within the photo after it, whose red half is
  // shown on top.
  await expectShownColour(page, path, [0, 192, 64], 1);
  await expectShownColour(page, path, [192, 32, 32], 5);
});
