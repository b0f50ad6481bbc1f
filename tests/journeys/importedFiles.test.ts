import { readFile } from 'node:fs/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CanvasNodeData } from '@/canvas/model/records';
import { colourTags } from '@/host/media/colours';
import { openMediaHost } from '../builders/hostMedia';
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
  readDocument,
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
      context.drawImage(image, image.naturalWidth / 2, image.naturalHeight / 4, 1, 1, 0, 0, 1, 1);
      return [...context.getImageData(0, 0, 1, 1).data].slice(0, 3).map(part => Math.round(part / 32));
    });

test('a phone’s files come in upright, with their colours and as what they are, and leave under a right name', async () => {
  const half = 'color=0xc02020:s=320x480[a];color=0x2020c0:s=320x480[b];[a][b]hstack';
  const lying = await readFile(media.make('lying.jpg', [half], '-frames:v 1 -update 1'));
  const photo = await keep(studio, '照片 #1.jpg', turned(lying));
  const green = 'color=0x00c040:s=1280x720:r=5:d=2,scale=out_color_matrix=bt709,format=yuv420p';
  const film = await keep(
    studio,
    '镜头 #2.mp4',
    await readFile(media.make('film.mp4', [green], colourTags.join(' '))),
  );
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
  const { width = 0, height = 0 } = (await nodeOnCanvas(studio, photoId).boundingBox()) ?? {};
  expect(height).toBeGreaterThan(width);
  await expect.poll(() => colourOf(photoId), patience).toEqual([6, 1, 1]);
  await expect.poll(() => colourOf(filmId), patience).toEqual([0, 6, 2]);

  const saving = page.waitForEvent('download');
  await nodeOnCanvas(studio, photoId).click({ button: 'right' });
  await menuRow(studio, '下载').click();
  const saved = await saving;
  expect(saved.suggestedFilename()).toMatch(/\.jpg$/);
  expect(await readFile(await saved.path())).toEqual(await readFile(photo.path));

  await chooseInProjectMenu(studio, '导出项目 (JSON)');
  await page.getByText('JSON 文件带不走素材').waitFor();
  await button(studio, '取消').click();
});
