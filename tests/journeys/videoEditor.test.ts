/*
 * Cuts, joins, extends and reshoots films in a running studio, and checks the resulting files
 * rather than just the messages on the page. The test films carry their own measure: each picture
 * of the counting film shows its frame number, so what the player displays can be compared with
 * the frames in the exported file. Both tests share one logged-in page, but each makes its own
 * source and opens its own project. Results are found through the project document, which gives
 * the local path to probe.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CanvasNodeData } from '@/canvas/model/records';
import { toAssetUrl } from '@/common/assetUrl';
import { node } from '../builders/canvas';
import { countingPicture, openMediaHost, readFrameNumbers, readOnsets } from '../builders/hostMedia';
import {
  button,
  logIn,
  menuRow,
  nodeOnCanvas,
  openProjectWith,
  patience,
  readDocument,
  sandboxTasks,
  screenshot,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;
const media = openMediaHost();

beforeAll(() => logIn(studio));
afterAll(media.close);

const film = (path: string) => node('film', { mode: 'VIDEO', video: toAssetUrl(path), status: 'success' });

/** The results beside the film, by what each says of itself. */
async function made(prompt: RegExp): Promise<string | undefined> {
  // Takes the first node whose prompt matches. A node without a prompt is tested as an empty
  // string, and no match gives undefined, which callers turn into an empty path.
  const { nodes } = await readDocument(studio);
  const data = nodes
    .map(({ data }) => data as CanvasNodeData)
    .find(({ prompt: own }) => prompt.test(own ?? ''));
  return data?.localFilePath;
}

/** The number on the frame that the player shows. */
const shownFrame = () =>
  page.evaluate(() => {
    const video = document.querySelector<HTMLVideoElement>('[aria-label="播放器"] video');
    // The picture is shrunk to 80 by 10 pixels, so each of its eight cells is 10 pixels wide. The
    // red value at a cell's centre decides its bit, the leftmost being the lowest: cells 0, 1 and
    // 3 bright give 1 + 2 + 8 = 11. Eight bits reach 255, enough for the 200 frames of 8 seconds
    // at 25 a second.
    const canvas = new OffscreenCanvas(80, 10);
    const context = canvas.getContext('2d');
    if (!video || !context) return -1;
    context.drawImage(video, 0, 0, 80, 10);
    const { data } = context.getImageData(0, 5, 80, 1);
    return Array.from({ length: 8 }, (_, bit) =>
      (data[(bit * 10 + 5) * 4] ?? 0) > 128 ? 2 ** bit : 0,
    ).reduce((sum, one) => sum + one);
  });

test('a clip begins and ends with the frames that the player showed, and is joined with other films', async () => {
  // One short tone starts at second 3, so the sound of the clip can be checked against its
  // pictures. Keyframes up to 50 frames apart mean that a cut usually falls between two of them.
  const sound = "aevalsrc='if(between(t,3,3.2),sin(2000*t),0)':s=48000:d=8";
  const source = media.make('计数.mp4', [countingPicture(25, 8, '640x360'), sound], '-g 50 -pix_fmt yuv420p');
  await openProjectWith(studio, { nodes: [film(source)] });
  await nodeOnCanvas(studio, 'film').click();
  await button(studio, '编辑视频（抽帧/切分）').click();
  const editor = page.getByRole('dialog', { name: '编辑视频' });
  const start = editor.getByRole('slider', { name: '裁剪入点' });
  await expect.poll(() => start.getAttribute('aria-valuemax'), patience).toBe('8');
  const box = await start.boundingBox();
  const [x, y] = [(box?.x ?? 0) + 5, (box?.y ?? 0) + 20];
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + 150, y, { steps: 5 });
  await page.mouse.up();
  await expect.poll(async () => Number(await start.getAttribute('aria-valuenow'))).toBeGreaterThan(0.5);
  const first = await shownFrame();
  // Beyond the beep, which sets in at the third second.
  await page.mouse.click(x + 500, y);
  await expect.poll(shownFrame, patience).toBeGreaterThan(first + 50);
  // The two key presses below go one frame and then ten frames on, hence 11. The number is worked
  // out before they are pressed, so the poll waits for an exact frame.
  const last = (await shownFrame()) + 11;
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('Shift+ArrowRight');
  await expect.poll(shownFrame, patience).toBe(last);
  await page.keyboard.press('o');
  await screenshot(studio, 'editor');
  await editor.getByRole('button', { name: '裁剪导出' }).click();
  await page.getByText(/^已裁剪导出/).waitFor();
  const clip = (await made(/^裁剪/)) ?? '';
  // Both ends belong to the clip: from 20 to 100 there must be 81 frames, with none missing,
  // doubled or out of order.
  expect(readFrameNumbers(clip)).toEqual(
    Array.from({ length: last - first + 1 }, (_, place) => first + place),
  );
  const [beep = 0] = readOnsets(clip);
  // Cutting off the first frames moves the tone forward by their duration. If the clip starts at
  // frame 20, the tone is due at 3 - 20 / 25 = 2.2 seconds, give or take one frame of 0.04
  // seconds.
  expect(Math.abs(beep - (3 - first / 25))).toBeLessThan(0.04);

  const joining = editor.getByRole('region', { name: '顺序拼接' });
  const upright = media.make('竖.mp4', [countingPicture(30, 1, '90x160'), 'sine=d=1'], '-pix_fmt yuv420p');
  const silent = media.make('无声.mp4', [countingPicture(25, 1)], '-pix_fmt yuv420p');
  await joining.locator('input').setInputFiles([upright, silent]);
  await joining.getByRole('button', { name: '上移 无声.mp4' }).click();
  await joining.getByRole('button', { name: '拼接到画布' }).click();
  await page.getByText('已按顺序拼接 3 段视频，并添加到画布').waitFor();
  // The open film of 8 seconds comes with two of 1 second, which makes 10. The result keeps the
  // film's size despite the upright piece, and has sound although one piece has none.
  expect(media.probe((await made(/^拼接/)) ?? '')).toBe('h264 640x360+aac 10s');
  await screenshot(studio, 'joined');
  await page.keyboard.press('Escape');
  await editor.waitFor({ state: 'hidden' });
  await screenshot(studio, 'canvas');
});

test('a film goes on from a clip of it, and a piece of it is shot anew', async () => {
  const picture = 'testsrc2=s=1280x720:r=25:d=10';
  const source = media.make('长片.mp4', [picture, 'sine=d=10'], '-preset ultrafast -pix_fmt yuv420p');
  await openProjectWith(studio, { nodes: [film(source)] });
  await nodeOnCanvas(studio, 'film').click();
  await button(studio, '视频延长').click();
  const picker = page.getByRole('region', { name: '视频延长' });
  await picker.getByText('00:00 – 00:10').waitFor(patience);
  // Each press moves the start by a tenth of a second, so 20 presses reach 00:02 and leave 8 of
  // the 10 seconds.
  for (let press = 0; press < 20; press++)
    await picker.getByRole('slider', { name: '片段起点' }).press('ArrowRight');
  await picker.getByText('00:02 – 00:10 · 8.00 秒').waitFor();
  await screenshot(studio, 'extend');
  await picker.getByRole('button', { name: '延长该片段' }).click();
  const card = page.getByRole('region', { name: '节点工作台' });
  await card.getByText('对 未命名 的 00:02-00:10 片段进行延长：').waitFor(patience);
  await card.getByLabel('节点提示词').fill('海浪继续涌来');
  await card.getByRole('button', { name: '生成' }).click();
  await expect.poll(() => sandboxTasks(studio), patience).toHaveLength(1);
  const { nodes } = await readDocument(studio);
  // The reference is an asset address with an encoded path, which must be decoded before the file
  // can be probed. Its 8 seconds show that the cut piece was sent, not the whole film.
  const [sent = ''] = nodes.flatMap(({ data }) => (data as CanvasNodeData).refVideos ?? []);
  expect(media.probe(decodeURI(sent.replace('asset://', '')))).toBe('h264 1280x720+aac 8s');

  await nodeOnCanvas(studio, 'film').click({ button: 'right' });
  await menuRow(studio, '视频重拍').click();
  const strip = card.getByRole('region', { name: '重拍片段' });
  // Counting starts at zero, so this waits for the tenth thumbnail before the slider is used.
  await strip.locator('img').nth(9).waitFor(patience);
  await strip.getByRole('slider', { name: '重拍片段起点' }).press('ArrowRight');
  await strip.getByRole('button', { name: '裁剪该片段' }).click();
  await strip.getByText('00:00.10 – 00:10.00 ✓ 已裁').waitFor(patience);
  await screenshot(studio, 'reshoot');
});
