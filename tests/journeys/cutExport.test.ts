/*
 * Exports cuts through the real dialog and checks the resulting files with ffmpeg, ffprobe and
 * hashes, on the disk as well as on the canvas. One window and one editor serve the tests in
 * order, and the dialog's state carries over: some tests begin with the dialog their predecessor
 * left open, and switches stay as they were last set. Sources are plain red, green and blue, so a
 * film can be read back as one letter per frame.
 */
import { execFile } from 'node:child_process';
import { mkdir, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { basename, delimiter, join } from 'node:path';
import { promisify } from 'node:util';
import { node } from '@tests/builders/canvas';
import { audioClip, imageClip, inRow, seconds, textClip, track, videoClip } from '@tests/builders/cut';
import { expect, test } from 'vitest';
import { toAssetUrl } from '@/common/assetUrl';
import { hashFile } from '@/host/storage/fileHash';
import type { DraftContent } from '@/videoEditor/export/jianying/draftFormat';
import { closeCut, cutToast, fillCut, openCut, requestExport } from './cutSteps';
import { newSound } from './mediaFiles';
import { recordNetwork } from './networkRecord';
import {
  button,
  chooseFiles,
  drag,
  nodeOnCanvas,
  openProjectWith,
  patience,
  readDocument,
  screenshot,
  switchTheme,
} from './steps';
import { newDevice, openWindow } from './studio';

const device = await newDevice();
const { folder } = device;

// In the place of the system's file dialog: it answers what the journey has written down, and else is cancelled.
const answerFile = join(folder, 'answer');
// The script reads the answer file anew at each call, so a journey can change the answer while the
// app runs. Without that file `cat` fails, and the failing exit code is what counts as a cancelled
// dialog.
await writeFile(join(folder, 'zenity'), `#!/bin/sh\ncat '${answerFile}'\n`, { mode: 0o755 });
/**
 * Only the answer is written here; nothing is created at the chosen path. The full path is
 * returned for the checks that follow.
 */
async function willChoose(name: string): Promise<string> {
  await writeFile(answerFile, join(folder, name));
  return join(folder, name);
}

/**
 * The folder comes first in PATH, so the script is found before an installed program of the same
 * name.
 */
const { page } = await openWindow(device, { PATH: folder + delimiter + process.env.PATH });
const studio = { ...device, page };

/**
 * The line is cut at single spaces without regard for quotes, so neither an argument nor a path
 * put into it may contain a space. Output stays a buffer because raw pixels would not survive
 * decoding as text.
 */
const run = async (program: string, line: string) =>
  (await promisify(execFile)(program, ['-v', 'error', ...line.split(' ')], { encoding: 'buffer' })).stdout;

async function made(name: string, sources: string) {
  const path = join(folder, name);
  await run('ffmpeg', `${sources} ${path}`);
  return { path, url: toAssetUrl(path) };
}

const [film, picture, poster, sound] = await Promise.all([
  made('红.mp4', '-f lavfi -i color=red:s=320x180:d=3 -f lavfi -i sine=d=3 -pix_fmt yuv420p'),
  made('绿.png', '-f lavfi -i color=lime:s=320x180 -frames:v 1'),
  made('蓝.png', '-f lavfi -i color=blue:s=200x300 -frames:v 1'),
  newSound(device, '旁白'),
]);

await openProjectWith(studio, { name: '片头', nodes: [node('poster', { image: poster.url, name: '海报' })] });
let editor = await openCut(studio);
const dialog = () => editor.getByRole('dialog', { name: '导出项目' });
/**
 * Button names must match in full, since 导出 is also part of 导出到剪映. Switches and radios are matched
 * by a part of their name.
 */
const press = (name: string, role: 'button' | 'switch' | 'radio' = 'button') =>
  dialog()
    .getByRole(role, { name, exact: role === 'button' })
    .click();

/** What ffmpeg finds in a file that it decodes to its end without an error. */
async function probe(path: string) {
  // Decoding into the null muxer writes no file, and -xerror turns a decoding error into a failing
  // exit code, which makes `run` reject.
  await run('ffmpeg', `-xerror -i ${path} -f null -`);
  const { streams, format } = JSON.parse(
    String(await run('ffprobe', `-show_streams -show_format -of json ${path}`)),
  );
  return {
    codecs: streams.map((stream: { codec_name: string }) => stream.codec_name),
    seconds: Number(format.duration),
  };
}

/** A letter for each frame: the strongest of red, green and blue. */
async function frameColors(path: string): Promise<string> {
  // Scaling to one pixel averages the frame, and passthrough keeps ffmpeg from repeating or
  // dropping frames, so the output is exactly three bytes for each frame.
  const pixels = await run(
    'ffmpeg',
    `-i ${path} -vf scale=1:1 -fps_mode passthrough -pix_fmt rgb24 -f rawvideo -`,
  );
  return Array.from({ length: pixels.length / 3 }, (_, frame) => {
    const pixel = [...pixels.subarray(frame * 3, frame * 3 + 3)];
    // A pixel of 10, 200, 30 has its maximum at index 1 and gives 'g'. On a tie the first channel
    // wins, so a black frame reads as 'r' and can't pass for green.
    return 'rgb'[pixel.indexOf(Math.max(...pixel))];
  }).join('');
}

/**
 * New nodes are expected at the end of the document's list, so this is the one placed last.
 */
const placedNode = async () => (await readDocument(studio)).nodes.at(-1);

async function exportNow() {
  await press('导出');
  await dialog().waitFor({ state: 'detached', timeout: 180_000 });
}

/**
 * One second of red film and one second of green picture at 10 frames a second make 20 frames: ten
 * 'r', then ten 'g'.
 */
const content = {
  media: { film, picture, sound },
  main: [videoClip('浪', { length: 1, trimStart: seconds(1) }), imageClip('草地', { at: 1, length: 1 })],
  settings: { canvasSize: { width: 320, height: 180 }, fps: { numerator: 10, denominator: 1 } },
};

test('an empty cut has nothing to export, and neither has a cancelled save dialog', async () => {
  await requestExport(studio);
  await dialog().getByText('时间线还是空的').waitFor();
  expect(await dialog().getByRole('button', { name: '导出', exact: true }).isDisabled()).toBe(true);
  await page.keyboard.press('Escape');
  await dialog().waitFor({ state: 'detached' });

  await fillCut(editor, content);
  await requestExport(studio);
  await press('当前画布', 'switch');
  await dialog().getByText('请先在上方选择成片要去哪里').waitFor();
  await press('当前画布', 'switch');
  await press('本机', 'switch');
  // No answer has been written yet, so the save dialog counts as cancelled. The canvas is switched
  // on as well, yet it must not receive a node either.
  await press('导出');
  await cutToast(editor, '已取消').waitFor();
  expect((await placedNode())?.id).toBe('poster');
});

test('an MP4 with a frame as its cover reaches the canvas and the disk, and plays', async () => {
  const path = await willChoose('成片.mp4');
  // The dialog is still open from the cancelled export, with canvas and disk both switched on.
  await press('封面');
  await press('设置封面', 'switch');
  const strip = dialog().getByRole('slider');
  await strip.hover();
  const { x = 0, y = 0, width = 0 } = (await strip.boundingBox()) ?? {};
  // Three quarters of two seconds is 1.5 s, or frame 15. The arrow key adds one frame, which gives
  // 00:00:01:06 at 10 frames a second.
  await drag(studio, [x + 5, y + 9], [x + width * 0.75, y + 9]);
  await page.keyboard.press('ArrowRight');
  await dialog().getByText('00:00:01:06').waitFor();
  await screenshot(studio, 'export-cover-frame');
  await exportNow();
  await cutToast(editor, `已保存到 ${path}`).waitFor();

  expect(await probe(path)).toEqual({
    codecs: ['h264', 'aac'],
    seconds: expect.closeTo(2, 0),
  });
  // The cover is frame 16, which is green. It takes the place of the first red frame and is not
  // put before it, so the length stays 20.
  expect(await frameColors(path)).toBe('grrrrrrrrrgggggggggg');
  const placed = await placedNode();
  expect(await hashFile(String(placed?.data.localFilePath))).toEqual(await hashFile(path));

  await closeCut(studio);
  expect((await readDocument(studio)).selectedNodeIds).toEqual([placed?.id]);
  const shown = nodeOnCanvas(studio, String(placed?.id));
  await shown.hover();
  await shown.getByRole('button', { name: '播放', exact: true }).click();
  await expect
    .poll(() => shown.locator('video').evaluate((video: HTMLVideoElement) => video.currentTime), patience)
    .toBeGreaterThan(0);
  // Playing the node needed the canvas, so the editor was closed; the tests below use the reopened
  // one.
  editor = await openCut(studio);
});

test('a silent WebM takes its cover from the disk or the canvas', async () => {
  const path = await willChoose('成片.webm');
  await switchTheme(studio, 'light');
  await requestExport(studio);
  await press('WebM', 'radio');
  await press('音频');
  await dialog().getByRole('switch', { name: '导出时包含音频' }).press('Space');
  await press('封面');
  await press('设置封面', 'switch');
  await press('本地图片');
  await chooseFiles(dialog().getByRole('button', { name: '选择本地图片' }), picture.path);
  await dialog().getByText('绿.png').waitFor();
  // A picture chosen from the disk doesn't count for the canvas source, which asks for its own.
  await press('画布图片');
  await dialog().getByText('请先选择封面图片').waitFor();
  await press('从画布选择');
  await editor.getByRole('radio', { name: '海报' }).waitFor();
  // Escape closes the picker alone: the next press still finds the export dialog.
  await page.keyboard.press('Escape');
  await press('从画布选择');
  await editor.getByRole('radio', { name: '海报' }).click();
  await editor.getByRole('button', { name: '用作封面' }).click();
  await dialog().getByText('海报.png').waitFor();
  await screenshot(studio, 'export-cover-picture');
  await exportNow();
  expect(await probe(path)).toEqual({ codecs: ['vp9'], seconds: expect.closeTo(2, 0) });
  // The first frame is blue, like the poster, and not green, like the picture chosen from the disk
  // before it.
  expect(await frameColors(path)).toBe('brrrrrrrrrgggggggggg');
});

test('an MP3 becomes a sound on the canvas; a film that reaches no destination is downloaded', async () => {
  const path = await willChoose('成片.mp3');
  await requestExport(studio);
  await press('MP3', 'radio');
  await exportNow();
  expect(await probe(path)).toEqual({ codecs: ['mp3'], seconds: expect.closeTo(2, 0) });
  expect((await placedNode())?.data).toMatchObject({ mode: 'AUDIO', audio: expect.stringMatching(/\.mp3$/) });

  // The folder in this path is the MP3 just written, a file, so saving there has to fail. With the
  // canvas switched off too, the film reaches neither destination.
  await willChoose('成片.mp3/no folder.mp4');
  await requestExport(studio);
  await press('当前画布', 'switch');
  // Waiting starts before the export, or a quick download could be missed.
  const download = page.waitForEvent('download');
  await exportNow();
  await cutToast(editor, '保存到本机失败').waitFor();
  expect((await download).suggestedFilename()).toBe('片头.mp4');
  expect((await probe(await (await download).path())).seconds).toBeCloseTo(2, 0);
});

test('what lay on a deleted picture says that it waits, and is neither seen nor heard in the film', async () => {
  await fillCut(editor, {
    overlay: [track('V', [videoClip('浪', { at: 1, length: 1 })])],
    main: inRow(imageClip, 1, '草地', '海边', '树林'),
    audio: [track('A', [audioClip('旁白', { at: 1, length: 1 })])],
  });
  // The red film and the voice lie over the second of three pictures, from 1 s to 2 s. Deleting
  // that picture leaves two of one second each, so 20 frames remain, and a red one would show that
  // the waiting film was drawn.
  await editor.locator('[data-element-id="海边"]').click();
  await page.keyboard.press('Delete');
  await expect.poll(() => editor.getByText('等新画面').count()).toBe(2);
  await screenshot(studio, 'timeline-waiting');
  const path = await willChoose('删减.mp4');
  await requestExport(studio);
  await exportNow();
  expect(await frameColors(path)).toBe('g'.repeat(20));
  // A film in which nothing is heard has no track for sound.
  expect((await probe(path)).codecs).toEqual(['h264']);
});

test('a draft agrees with the cut, and lists what it could not carry', async () => {
  await fillCut(editor, {
    main: content.main,
    overlay: [track('T', [textClip('标题', { length: 2, params: { lineHeight: 2 } })])],
    audio: [track('A', [audioClip('旁白', { at: 0.5, length: 1 })])],
  });
  const root = await willChoose('com.lveditor.draft');
  await requestExport(studio);
  await press('剪映草稿', 'radio');
  await press('导出到剪映');
  await cutToast(editor, `草稿目录不存在或不可用：${root}`).waitFor();
  await screenshot(studio, 'draft-offer');
  await mkdir(root);
  // With the answer gone, another folder dialog would be cancelled. The second attempt can succeed
  // only with the folder chosen before.
  await rm(answerFile);
  await press('导出到剪映');
  await dialog().getByText('已导出剪映草稿').waitFor();
  expect(await dialog().getByRole('listitem').allTextContents()).toEqual([
    '字体（改用默认字体）：标题',
    '字间距和行高：标题',
  ]);
  await switchTheme(studio, 'dark');
  await screenshot(studio, 'draft-done');
  await press('完成');

  const names = await readdir(root);
  expect(names).toEqual([expect.stringMatching(/^片头-剪映草稿-\d{8}-\d{4}$/)]);
  const draftDir = join(root, ...names);
  const read = async (name: string) => JSON.parse(await readFile(join(draftDir, name), 'utf8'));
  const { tracks, materials }: DraftContent = await read('draft_content.json');
  expect(await read('draft_meta_info.json')).toMatchObject({
    draft_fold_path: draftDir,
    draft_name: names[0],
    tm_duration: 2e6,
  });
  // Times in the draft are microseconds: the voice starts at 0.5 s for 1 s, hence 500000+1000000.
  expect(
    tracks.map(({ name, segments }) => [
      name,
      ...segments.map(({ target_timerange: { start, duration } }) => `${start}+${duration}`),
    ]),
  ).toEqual([
    ['video-1', '0+1000000', '1000000+1000000'],
    ['text-2', '0+2000000'],
    ['audio-3', '500000+1000000'],
  ]);
  const paths = [...materials.videos, ...materials.audios].map(({ path }) => path);
  // Copies are numbered from 1 through videos and then audios: the film is 1-红.mp4, the picture
  // 2-绿.png, and the sound comes third.
  for (const [index, { path }] of [film, picture, sound].entries()) {
    expect(paths[index]).toBe(join(draftDir, 'materials', `${index + 1}-${basename(path)}`));
    expect(await hashFile(String(paths[index]))).toEqual(await hashFile(path));
  }
});

test('a long export can be cancelled, and keeps the editor open meanwhile', async () => {
  // Ten hours of film keep the export running long enough to be watched and cancelled.
  await fillCut(editor, { main: [imageClip('草地', { length: 36_000 })] });
  await willChoose('长片.mp4');
  await requestExport(studio);
  await press('导出');
  await dialog().getByRole('progressbar').waitFor();
  await button(studio, '关闭剪辑工作台').click();
  await cutToast(editor, '正在导出').waitFor();
  await screenshot(studio, 'export-running');
  await press('取消');
  await dialog().getByText('导出到', { exact: true }).waitFor();
  // A cancelled export leaves no partial file under the chosen name.
  expect(await readdir(folder)).not.toContain('长片.mp4');
});

test('a film above 300 MB reaches the canvas and the disk whole', { timeout: 240_000 }, async () => {
  await fillCut(editor, { main: content.main });
  // Encoding so much would take minutes: the film grows by a box that players skip, in a private file like its own.
  await editor.evaluate(() => {
    if (!TavrelCut) return;
    const { renderer } = TavrelCut.editor;
    const exportProject = renderer.exportProject.bind(renderer);
    // Wraps the bound original, so the film is really encoded first, and a failed export is passed
    // on unchanged.
    renderer.exportProject = async request => {
      const result = await exportProject(request);
      if (!result.success) return result;
      // A box begins with its size as a big-endian 32-bit number, header included, followed by its
      // four-letter type. 310 MiB is 325,058,560 bytes, which fits that field.
      const size = 310 * 1024 ** 2;
      const box = new Uint8Array([0, 0, 0, 0, ...new TextEncoder().encode('free')]);
      new DataView(box.buffer).setUint32(0, size);
      const file = await (await navigator.storage.getDirectory()).getFileHandle('large', { create: true });
      const writer = await file.createWritable();
      await writer.write(new Blob([result.buffer, box]));
      // Only the eight header bytes are written. Truncating to a greater length fills the rest
      // with zeros, so the padding never has to be held in memory.
      await writer.truncate(result.buffer.size + size);
      await writer.close();
      return { success: true, buffer: await file.getFile() };
    };
  });
  await recordNetwork(page, 'disable');
  const path = await willChoose('大片.mp4');
  // The dialog is open from the cancelled export, and the canvas has been off since the film that
  // was downloaded, so this press switches it on.
  await press('当前画布', 'switch');
  await exportNow();
  expect((await stat(path)).size).toBeGreaterThan(310 * 1024 ** 2);
  expect((await probe(path)).seconds).toBeCloseTo(2, 0);
  const stored = String((await placedNode())?.data.localFilePath);
  const { hash } = await hashFile(path);
  // The canvas copy is named after the hash of its own content, so the name and the bytes are both
  // checked against the file on the disk.
  expect([basename(stored), (await hashFile(stored)).hash]).toEqual([`${hash}.mp4`, hash]);
});
