/*
 * Tests the film bridges, the source picture and the drawn sheets in a real browser, with small
 * films and pictures made by ffmpeg. Tests that call enterStudio replace the host's functions by
 * fakes and so reach the host's bridge through createMediaBridge; without it the same call yields
 * the player's. Each test sets up its own run, and the faked desktop is left again when the test
 * ends.
 */
import { enterDesktop } from '@tests/builders/desktopBridge';
import { countingFilm, ffmpeg } from '@tests/builders/films';
import { expect, onTestFinished, test, vi } from 'vitest';
import { blobToDataUrl } from '@/common/blobToDataUrl';
import type { ReverseProgress } from '@/common/bridge/promptReverseApi';
import { readImagePixels } from '@/storage/media/pixels/readPixels';
import { createMediaBridge } from './createMediaBridge';
import { renderSheet, scoreFrameQuality } from './sheets/drawFrames';
import { planWindowSheet } from './sheets/planSheets';
import { readSourcePicture } from './sourcePicture';

/**
 * Makes a single picture from an ffmpeg generator; the ending of the name decides between JPEG and
 * PNG.
 */
const picture = (line: string, name = 'picture.jpg') =>
  ffmpeg(`-f lavfi -i ${line} -frames:v 1`, name).then(blobToDataUrl);
/**
 * Hands out the controller next to the source, so that a test can abort the run it has started.
 */
const run = () => {
  const stop = new AbortController();
  return { stop, source: { videoUrl: 'asset:///film.mp4', jobId: 'run', signal: stop.signal } };
};

/**
 * The given members come last and so replace the defaults of the same name.
 */
function enterStudio(members: object) {
  const desktop = enterDesktop({
    getStorageConfig: async () => ({ success: true, rootPath: '/root' }),
    // Must return a function, since extractFrames calls the result to stop listening.
    onPromptReverseProgress: () => () => {},
    promptReverseCancel: vi.fn(async () => ({ success: true })),
    promptReverseCleanup: vi.fn(async () => ({ success: true })),
    ...members,
  } as object);
  onTestFinished(desktop.leave);
}

test('the host’s pictures come one request after the other, with their progress and size', async () => {
  const dataUrl = await picture('color=s=96x54');
  const log: string[] = [];
  // Keeps the listener that the bridge registers, so that the fake extraction can report progress
  // as the host would.
  let report = (_: ReverseProgress) => {};
  enterStudio({
    onPromptReverseProgress(listener: typeof report) {
      report = listener;
      return () => log.push('unsubscribed');
    },
    async promptReverseExtractFrames({ timestampsMs }: { timestampsMs: number[] }) {
      log.push(`extract ${timestampsMs}`);
      // Progress of another job, which mustn't reach onProgress.
      report({ jobId: 'other', done: 9, total: 9 });
      report({ jobId: 'run', done: 1, total: 1 });
      return { success: true, frames: timestampsMs.map(tsMs => ({ tsMs, path: `${tsMs}.jpg` })) };
    },
    async promptReverseReadFrames({ paths }: { paths: string[] }) {
      log.push(`read ${paths}`);
      return { success: true, dataUrls: paths.map(() => dataUrl) };
    },
  });
  const bridge = createMediaBridge(run().source);
  const onProgress = vi.fn();
  // Both are requested at once, without waiting, to show that the queue keeps them apart.
  const [frames] = await Promise.all([
    bridge.extractFrames([500, 0], { scaleMax: 96, onProgress }),
    bridge.extractFrames([7], { scaleMax: 96 }),
  ]);
  // The order is that of the request, not of the times: 500 comes before 0. The sizes are measured
  // from the picture, as the host's answer has none.
  expect(frames).toEqual([
    { index: 0, tsMs: 500, dataUrl, width: 96, height: 54 },
    { index: 1, tsMs: 0, dataUrl, width: 96, height: 54 },
  ]);
  expect(onProgress.mock.calls).toEqual([[1, 1]]);
  const each = (times: string, paths: string) => [`extract ${times}`, 'unsubscribed', `read ${paths}`];
  // The second extraction begins only after the first one's files have been read; earlier it would
  // have removed them.
  expect(log).toEqual([...each('500,0', '500.jpg,0.jpg'), ...each('7', '7.jpg')]);
});

test('what the host can’t do is told apart: no cuts from a failed search, no sound from a failed track', async () => {
  const answers = vi.fn();
  const answer = async () => answers();
  enterStudio({
    promptReverseSceneScores: answer,
    promptReverseExtractAudio: answer,
    promptReverseExtractFrames: answer,
  });
  const bridge = createMediaBridge(run().source);
  // Prepares one answer, runs one step with it, and turns a rejection into its code and message,
  // so that results and errors fit into one list.
  const after = (given: object, step: () => Promise<unknown>) => {
    answers.mockReturnValueOnce(given);
    return step().catch(({ code, message }) => [code, message]);
  };
  const failed = (error: string) => ({ success: false, error });
  const sound = () => bridge.extractAudio({ maxBytes: 5 });
  const frames = () => bridge.extractFrames([0], { scaleMax: 64 });
  // The awaits run from top to bottom, so each step takes the answer prepared for it. An empty
  // output stays an empty text, which means a search without scores, while null means that the
  // search didn't complete.
  expect([
    await after({ success: true, output: '' }, bridge.sceneScoresOutput),
    await after({ success: true, output: '', timedOut: true }, bridge.sceneScoresOutput),
    await after(failed('damaged'), bridge.sceneScoresOutput),
    await after({ success: true, path: 'a', bytes: new Uint8Array([1, 2, 3]) }, sound),
    await after({ success: true, path: 'a', tooLarge: true, size: 9 }, sound),
    await after({ ...failed('源视频没有音轨'), noAudio: true }, sound),
    await after(failed('抽取音轨失败：x'), sound),
    await after(failed('抽帧失败（0ms）：No space left on device'), frames),
  ]).toEqual([
    ...['', null, null],
    { dataUrl: 'data:audio/wav;base64,AQID', bytes: 3 },
    { dataUrl: '', bytes: 9 },
    null,
    ['MEDIA_READ_FAILED', '抽取音轨失败。'],
    ['VIDEO_FRAME_EXTRACT_FAILED', '关键帧提取失败：磁盘空间不足，请清理后重试'],
  ]);
});

test('an aborted run cancels the host’s job at once, and starts nothing more', async () => {
  const promptReverseCancel = vi.fn(async () => ({ success: true }));
  const promptReverseProbe = vi.fn();
  enterStudio({ promptReverseCancel, promptReverseProbe });
  const { stop, source } = run();
  const bridge = createMediaBridge(source);
  stop.abort();
  // Checked without waiting, because abort calls its listeners synchronously and the cancel is
  // sent before the first await.
  expect(promptReverseCancel).toHaveBeenCalledExactlyOnceWith({ jobId: 'run' });
  await expect(bridge.probe()).rejects.toMatchObject({ code: 'TASK_CANCELLED', message: '已取消' });
  expect(promptReverseProbe).not.toHaveBeenCalled();
});

// No desktop is entered here, so createMediaBridge chooses the player.
test('in the browser a player shows the pictures', async () => {
  const videoUrl = URL.createObjectURL(await countingFilm('film.mp4', { seconds: 2, fps: 10 }));
  const bridge = createMediaBridge({ ...run().source, videoUrl });
  // A player can't tell whether there is sound, so the answer is null and not false.
  expect(await bridge.probe()).toMatchObject({ durationMs: 2000, width: 128, height: 72, hasAudio: null });
  const onProgress = vi.fn();
  // The times run backwards on purpose: index and order follow the request. A width of 64 halves
  // the film's 128 by 72 to 64 by 36.
  const frames = await bridge.extractFrames([1050, 0], { scaleMax: 64, onProgress });
  expect(frames.map(({ index, tsMs, width, height }) => [index, tsMs, width, height])).toEqual([
    [0, 1050, 64, 36],
    [1, 0, 64, 36],
  ]);
  expect(onProgress.mock.calls).toEqual([
    [1, 2],
    [2, 2],
  ]);
  expect([await bridge.sceneScoresOutput(), await bridge.extractAudio({ maxBytes: 1 })]).toEqual([
    null,
    null,
  ]);
  await bridge.cleanup();
  // The signal was never aborted, so this error comes from the bridge having been closed.
  await expect(bridge.extractFrames([0], { scaleMax: 64 })).rejects.toMatchObject({ code: 'TASK_CANCELLED' });
});

test('a phone’s photo is shown upright, and nothing but its pixels leaves the machine', async () => {
  const plain = await ffmpeg('-f lavfi -i color=red:s=64x32 -frames:v 1', 'photo.jpg');
  // Turned by 90 degrees, and with a text that says where it was taken.
  const exif = 'Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0GPS 39.9N';
  // The length in a JPEG segment counts its own two bytes, hence the 2 that is added. The text is
  // short enough for the upper byte to stay 0.
  const segment = Uint8Array.from(`\xff\xe1\0${String.fromCharCode(exif.length + 2)}${exif}`, letter =>
    letter.charCodeAt(0),
  );
  // The segment goes right behind the two bytes that open every JPEG, where readers look for it.
  const photo = new Blob([plain.slice(0, 2), segment, plain.slice(2)], { type: 'image/jpeg' });
  // Turning the photo of 64 by 32 upright swaps its sides to 32 by 64.
  const { dataUrl, width, height } = await readSourcePicture(await blobToDataUrl(photo));
  expect([width, height, dataUrl.startsWith('data:image/jpeg;base64,')]).toEqual([32, 64, true]);
  // The picture is decoded first, as the words wouldn't be recognisable in base64.
  expect(atob(dataUrl.split(',')[1] ?? '')).not.toMatch(/Exif|GPS/);
  await expect(readSourcePicture('data:image/png;base64,AAAA')).rejects.toMatchObject({
    code: 'MEDIA_READ_FAILED',
  });
});

test('a sheet shows each frame in the middle of its cell, and a sharp frame is worth more', async () => {
  const [red, sharp, blurred] = await Promise.all([
    picture('color=red:s=160x180', 'red.png'),
    picture('testsrc2=s=320x180'),
    picture('testsrc2=s=320x180,gblur=8'),
  ]);
  const frame = (dataUrl: string, index: number, width = 320) => ({
    index,
    tsMs: index * 500,
    dataUrl,
    width,
    height: 180,
  });
  // Two frames side by side make cells 320 wide. The red one is 160 wide and lies in the second
  // cell, from 320 to 640, with 80 left free on both sides, so it covers 400 to 560.
  const sheet = await renderSheet(planWindowSheet([frame(sharp, 0), frame(red, 1, 160)], 4), {
    jpegQuality: 0.9,
  });
  const { width, height, data } = await readImagePixels(sheet);
  // Pixels take four bytes each, red first; row 90 runs through the pictures and not the label.
  const redAt = (x: number) => (data[(90 * width + x) * 4] ?? 0) > 200;
  // The samples lie 10 pixels on either side of the red picture's edges at 400 and 560.
  expect([width, height, ...[390, 410, 550, 570].map(redAt)]).toEqual([640, 208, false, true, true, false]);
  const [good, poor, none] = await Promise.all(
    [sharp, blurred, 'data:image/png;base64,AAAA'].map(scoreFrameQuality),
  );
  // Only the order of the scores matters, not their size. A picture that can't be decoded scores 0
  // and doesn't reject, so one bad frame can't spoil the rest.
  expect([Number(good) > Number(poor), none]).toEqual([true, 0]);
});
