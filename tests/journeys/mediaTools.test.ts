/*
 * Drives the studio's video and audio tools and checks the files they make, not just the nodes.
 * Each test opens its own project with a node `film`, starts a tool through the page or a window
 * event, and polls the saved document until results stand beside the source. The files behind them
 * are then measured with ffprobe or the media host, down to single frames where a cut matters. All
 * tests share one logged-in studio and its sandbox, so tasks at the service add up from test to
 * test.
 */
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CanvasNodeData } from '@/canvas/model/records';
import { toAssetUrl } from '@/common/assetUrl';
import { quotaPerUnit } from '@/common/quota';
import { node } from '../builders/canvas';
import { countingPicture, openMediaHost, readFrameNumbers, readOnsets } from '../builders/hostMedia';
import { newFilm, newSound } from './mediaFiles';
import {
  button,
  chooseFiles,
  goHome,
  logIn,
  menuRow,
  nodeOnCanvas,
  openProject,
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
const quick = '-preset ultrafast -pix_fmt yuv420p';

beforeAll(() => logIn(studio));
afterAll(media.close);

/**
 * The id is fixed because `openCard`, `made` and most calls of `results` rely on it to tell the
 * source from what was made.
 */
const film = (url: string) => node('film', { mode: 'VIDEO', video: url, status: 'success' });

/** What the tools have put beside the given nodes, by what each says of itself. */
async function results(...given: string[]): Promise<Record<string, CanvasNodeData>> {
  // The prompt serves as the key, so of two results with the same prompt only the later one would
  // remain.
  const { nodes } = await readDocument(studio);
  return Object.fromEntries(
    nodes.filter(({ id }) => !given.includes(id)).map(({ data }) => [(data as CanvasNodeData).prompt, data]),
  );
}

/**
 * Keyed by `video` and `audio`, so one stream of each kind is kept. A path that ffprobe cannot
 * read makes it throw, which fails the test.
 */
function streamsOf(path: unknown) {
  const args = ['-v', 'error', '-show_entries', 'stream=codec_type,width,height,avg_frame_rate,duration'];
  const { streams } = JSON.parse(String(execFileSync('ffprobe', [...args, '-of', 'json', String(path)])));
  return Object.fromEntries(streams.map((stream: { codec_type: string }) => [stream.codec_type, stream]));
}

/** The file of the result that says so of itself. */
const made = async (start: string) =>
  Object.values(await results('film')).find(({ prompt }) => prompt?.startsWith(start))?.localFilePath ?? '';

/**
 * The film has to be selected before its tools can be reached, and the menu opens on hover. The
 * returned region keeps later lookups inside this one card.
 */
async function openCard(name: string) {
  await nodeOnCanvas(studio, 'film').click();
  await button(studio, '视频工具').hover();
  await page.getByRole('menuitemradio', { name }).click();
  return page.getByRole('region', { name });
}

test('paid tools of a film end beside it, each ordered once, though the studio is closed meanwhile', async () => {
  const source = await newFilm(studio, '海边', { seconds: 2 });
  const name = await openProjectWith(studio, { nodes: [film(source.url)] });
  const shown: string[] = [];
  for (const tool of ['视频超分', '帧率增强', 'AI 人声分离']) {
    const card = await openCard(tool);
    if (tool === '视频超分') await card.getByRole('button', { name: '720p' }).click();
    // Until the new price has come, the last one stays.
    const price = card.getByText(/^¥[\d.]+$/).and(page.locator(':not([aria-busy])'));
    // Reading waits until a price matches that is not busy, so what is noted is the price for the
    // options just chosen.
    shown.push(await price.innerText());
    await card.getByRole('button', { name: '开始处理' }).click();
  }
  // All three orders must have reached the service before the studio is killed, or there would be
  // nothing to pick up again.
  await expect.poll(() => sandboxTasks(studio), patience).toHaveLength(3);
  await goHome(studio);
  // SIGKILL leaves the studio no chance to save or tidy up, so only what it had already stored can
  // lead it back to its tasks.
  await studio.restart('SIGKILL');
  await openProject(studio, name);
  const done = { status: 'success', localFilePath: expect.any(String) };
  // Three tools give four results, since the voice separation yields both 人声 and 伴奏.
  await expect
    .poll(() => results('film'), { timeout: 60_000 })
    .toMatchObject({ '视频超分 720p': done, 帧率增强: done, 人声: done, 伴奏: done });
  const paid = (await sandboxTasks(studio)).map(
    ({ receipt }) => `¥${((receipt?.taken ?? 0) / quotaPerUnit).toFixed(2)}`,
  );
  // Also proves that nothing was ordered twice, as a further task would add a further amount. Both
  // lists are sorted because the service need not list tasks in the order of the clicks.
  expect(paid.sort()).toEqual(shown.sort());
  const made = await results('film');
  expect(streamsOf(made['视频超分 720p']?.localFilePath)).toMatchObject({
    video: { height: 720 },
    audio: {},
  });
  expect(streamsOf(made.帧率增强?.localFilePath)).toMatchObject({
    video: { avg_frame_rate: '48/1' },
    audio: {},
  });
  // With zero digits the tolerance is half a second, so a duration between 1.5 and 2.5 passes for
  // the film of two seconds.
  expect(Number(streamsOf(made.人声?.localFilePath).audio?.duration)).toBeCloseTo(2, 0);
});

test('films and sounds are parted, cut, re-timed and joined beside their sources', async () => {
  const [source, sound] = [await newFilm(studio, '山谷', { seconds: 3 }), await newSound(studio, '风')];
  await openProjectWith(studio, {
    nodes: [film(source.url), node('sound', { mode: 'AUDIO', audio: sound.url, status: 'success' })],
  });
  await nodeOnCanvas(studio, 'film').click();
  await button(studio, '音频分离（双产出）').click();
  await page.getByText('已分离出音频与无声视频').waitFor();
  // The three requests are sent as window events without waiting in between, so the tools must
  // cope with overlapping work on one source.
  await page.evaluate(url => {
    const ask = (name: string, detail: object) => window.dispatchEvent(new CustomEvent(name, { detail }));
    const edit = { nodeId: 'sound', audioUrl: url };
    ask('audio-edit-task', { ...edit, mode: 'trim', segments: [{ start: 0.5, end: 1.5 }], tempo: 1 });
    ask('audio-edit-task', { ...edit, mode: 'speed', segments: [{ start: 0, end: 2 }], tempo: 2 });
    const clips = [
      { id: '1', source: 'canvas', name: '', url, nodeId: 'sound' },
      { id: '2', source: 'library', name: '', url },
    ];
    ask('audio-concat-task', { sourceNodeId: 'sound', clips });
  }, sound.url);
  // Two of the five come from parting the film, and three from the events. Names are compared
  // sorted, since the jobs may end in any order.
  await expect
    .poll(async () => Object.keys(await results('film', 'sound')).sort(), patience)
    .toEqual(['分离音频', '变速 2×', '截取 00:00.50–00:01.50', '拼接 2 段', '无声视频'].sort());
  const made = await results('film', 'sound');
  const seconds = (prompt: string) =>
    Number(Object.values(streamsOf(made[prompt]?.localFilePath))[0]?.duration);
  // The cut runs from 0.5 to 1.5, which is one second. Two seconds at double tempo also last one.
  expect([seconds('截取 00:00.50–00:01.50'), seconds('变速 2×')]).toEqual([
    expect.closeTo(1, 0),
    expect.closeTo(1, 0),
  ]);
});

test('a transcode goes on in a project that was left, and ends with its node', async () => {
  const piece = await newFilm(studio, '城市', { seconds: 10, width: 1280, height: 720 });
  // So long that no machine is done with it before the node is deleted.
  const source = join(studio.folder, '城市.mp4');
  // Looping 11 times plays the piece 12 times in all, and 12 × 10 seconds are the 2:00 that the
  // dialog shows. Copying the streams makes the long film without encoding it.
  execFileSync('ffmpeg', ['-v', 'error', '-stream_loop', '11', '-i', piece.path, '-c', 'copy', source]);
  const name = await openProjectWith(studio, { nodes: [film(toAssetUrl(source))] });
  const begin = async () => {
    await nodeOnCanvas(studio, 'film').click();
    await button(studio, '视频转码（格式 / 分辨率 / 帧率）').click();
    const dialog = page.getByRole('dialog', { name: '视频转码' });
    await dialog.getByText('1280×720 · 2:00').waitFor();
    return dialog;
  };
  const dialog = await begin();
  await dialog.getByRole('button', { name: '480p' }).click();
  await dialog.getByLabel('格式').click();
  await page.getByRole('menuitemradio', { name: /WebM/ }).click();
  await dialog.getByRole('button', { name: '开始转码' }).click();
  // While there is no result yet this is NaN, which is greater than nothing, so the poll simply
  // goes on.
  const progress = async () => Number(Object.values(await results('film'))[0]?.importProgress);
  await expect.poll(progress, patience).toBeGreaterThan(0);
  await goHome(studio);
  await openProject(studio, name);
  // Taken after the return to the project. A higher value later shows that the same transcode is
  // still running and was not stopped by leaving.
  const before = await progress();
  await expect.poll(progress, patience).toBeGreaterThan(before);
  const nodeId = (await readDocument(studio)).nodes.find(({ id }) => id !== 'film')?.id ?? '';
  await nodeOnCanvas(studio, nodeId).click();
  await page.keyboard.press('Delete');
  // Looks through the machine's processes for one that has both the codec and this film in its
  // arguments. The film's own path keeps encoders of other work out of the count.
  const encoders = () =>
    execFileSync('ps', ['-eo', 'args'])
      .toString()
      .split('\n')
      .filter(line => line.includes('libvpx-vp9') && line.includes(source));
  await expect.poll(encoders, { timeout: 5000 }).toEqual([]);
  await page.keyboard.press('Control+z');
  // Undo brings the node back but not its ended transcode, so it must show an error instead of
  // loading for ever.
  await expect.poll(() => results('film')).toMatchObject({ '转码 480p WebM': { status: 'error' } });
});

/** The number on the frame that the player shows. */
const shownFrame = () =>
  page.evaluate(() => {
    const video = document.querySelector<HTMLVideoElement>('[aria-label="播放器"] video');
    const canvas = new OffscreenCanvas(80, 10);
    const context = canvas.getContext('2d');
    if (!video || !context) return -1;
    // Shrinks the frame to 80 pixels across, so that each of its eight stripes is 10 pixels wide
    // whatever the size of the film.
    context.drawImage(video, 0, 0, 80, 10);
    const { data } = context.getImageData(0, 5, 80, 1);
    // Reads each stripe in its middle, at x = 5, 15 and so on, from the red value. The leftmost is
    // the lowest bit: if only the first and third are bright, the frame is 1 + 4 = 5. Eight bits
    // reach 255, enough for the 200 frames of 8 seconds at 25 per second.
    return Array.from({ length: 8 }, (_, bit) =>
      (data[(bit * 10 + 5) * 4] ?? 0) > 128 ? 2 ** bit : 0,
    ).reduce((sum, one) => sum + one);
  });

test('a clip begins and ends with the frames that the player showed, and is joined with other films', async () => {
  const sound = "aevalsrc='if(between(t,3,3.2),sin(2000*t),0)':s=48000:d=8";
  // Keyframes may lie 50 frames apart here, which is two seconds. A cut that could only begin on a
  // keyframe would therefore miss the chosen frame.
  const source = media.make('计数.mp4', [countingPicture(25, 8, '320x180'), sound], `-g 50 ${quick}`);
  await openProjectWith(studio, { nodes: [film(toAssetUrl(source))] });
  await nodeOnCanvas(studio, 'film').click();
  await button(studio, '编辑视频（抽帧/切分）').click();
  const editor = page.getByRole('dialog', { name: '编辑视频' });
  const start = editor.getByRole('slider', { name: '裁剪入点' });
  // The slider knows its range only once the film's length has been read, and dragging before that
  // would mean nothing.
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
  // One plain step and one with Shift move on by eleven frames together. The sum is fixed before
  // the keys are pressed, so the poll below waits for an exact frame.
  const last = (await shownFrame()) + 11;
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('Shift+ArrowRight');
  await expect.poll(shownFrame, patience).toBe(last);
  await page.keyboard.press('o');
  await editor.getByRole('button', { name: '裁剪导出' }).click();
  await page.getByText(/^已裁剪导出/).waitFor();
  const clip = await made('裁剪');
  // Both ends belong to the clip, hence the + 1: from frame 20 to frame 120 there are 101 frames,
  // with none lost or doubled.
  expect(readFrameNumbers(clip)).toEqual(
    Array.from({ length: last - first + 1 }, (_, place) => first + place),
  );
  const [beep = 0] = readOnsets(clip);
  // The beep moves forward by what was cut off. If the clip begins at frame 25, one second in, it
  // is due at second 2. The tolerance of 0.04 is one frame, so sound and picture must be cut
  // alike.
  expect(Math.abs(beep - (3 - first / 25))).toBeLessThan(0.04);

  const joining = editor.getByRole('region', { name: '顺序拼接' });
  // The two films differ from the first in shape, frame rate and sound, so joining cannot work by
  // merely stringing the streams together.
  const upright = media.make('竖.MOV', [countingPicture(30, 1, '90x160'), 'sine=d=1'], quick);
  const silent = media.make('无声.mp4', [countingPicture(25, 1)], quick);
  await chooseFiles(joining.getByRole('button', { name: '添加视频' }), upright, silent);
  await joining.getByRole('button', { name: '上移 无声.mp4' }).click();
  await joining.getByRole('button', { name: '拼接到画布' }).click();
  await page.getByText('已按顺序拼接 3 段视频，并添加到画布').waitFor();
  // The film goes in whole and not as the clip: 8 + 1 + 1 seconds. The size is that of the film,
  // and there is an audio track although one piece has none.
  expect(media.probe(await made('拼接'))).toBe('h264 320x180+aac 10s');
  await screenshot(studio, 'joined');
  await page.keyboard.press('Escape');
  await editor.waitFor({ state: 'hidden' });
});

test('a film goes on from a clip of it, and a piece of it is shot anew', async () => {
  const source = media.make('长片.mp4', ['testsrc2=s=1280x720:r=25:d=10', 'sine=d=10'], quick);
  await openProjectWith(studio, { nodes: [film(toAssetUrl(source))] });
  await nodeOnCanvas(studio, 'film').click();
  await button(studio, '视频延长').click();
  const picker = page.getByRole('region', { name: '视频延长' });
  await picker.getByText('00:00 – 00:10').waitFor(patience);
  // Each press moves the start by a tenth of a second, so five leave 9.5 of the 10 seconds. The
  // label shows whole seconds and rounds 0.5 up to 00:01.
  for (let press = 0; press < 5; press++)
    await picker.getByRole('slider', { name: '片段起点' }).press('ArrowRight');
  await picker.getByText('00:01 – 00:10 · 9.50 秒').waitFor();
  await picker.getByRole('button', { name: '延长该片段' }).click();
  const card = page.getByRole('region', { name: '节点工作台' });
  await card.getByText('对 未命名 的 00:01-00:10 片段进行延长：').waitFor(patience);
  // `insertText` writes to whatever has the focus, so the prompt must have it first.
  await page.locator('[aria-label="节点提示词"]:focus').waitFor();
  await page.keyboard.insertText('海浪继续涌来');
  // Tasks of earlier tests are still counted, so only the difference tells of this order.
  const before = (await sandboxTasks(studio)).length;
  await card.getByRole('button', { name: '生成' }).click();
  await expect.poll(() => sandboxTasks(studio), patience).toHaveLength(before + 1);
  const { nodes } = await readDocument(studio);
  const [sent = ''] = nodes.flatMap(({ data }) => (data as CanvasNodeData).refVideos ?? []);
  // The URL is turned back into a path on disk, to prove that the cut piece was sent and not the
  // whole film.
  expect(media.probe(decodeURI(sent.replace('asset://', '')))).toBe('h264 1280x720+aac 9.5s');

  await nodeOnCanvas(studio, 'film').click({ button: 'right' });
  await menuRow(studio, '视频重拍').click();
  const strip = card.getByRole('region', { name: '重拍片段' });
  // Waits for the tenth picture of the strip, so that the slider is used only when the film has
  // been read.
  await strip.locator('img').nth(9).waitFor(patience);
  await strip.getByRole('slider', { name: '重拍片段起点' }).press('ArrowRight');
  await strip.getByRole('button', { name: '裁剪该片段' }).click();
  // One press has moved the start by a tenth of a second, and the end has stayed at the film's
  // full length.
  await strip.getByText('00:00.10 – 00:10.00 ✓ 已裁').waitFor(patience);
});
