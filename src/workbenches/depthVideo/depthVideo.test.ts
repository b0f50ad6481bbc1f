/*
 * Covers the making of a depth film from its small rules to a whole job: the wording of progress
 * and of failed downloads, the turning of depth values into grey, and a run against a mocked host.
 * The last test is one sequence in which each run depends on the mocks' earlier answers and call
 * counts, so its steps can't be reordered.
 */
import { expect, test, vi } from 'vitest';
import { smoothRange, toGreyPixels } from './job/greyFrame';
import { makeDepthVideo } from './job/makeDepthVideo';
import { ensureDepthModels } from './model/ensureModels';
import { describeDepthProgress } from './records';

test('progress is told in words', () => {
  const depth = { stage: 'depth', percent: 0 } as const;
  // Seconds are rounded and never shown below zero: 75.4 becomes 1 minute 15, and -3 becomes 0.
  // With neither a frame count nor an estimate, a general sentence stands in.
  const texts = [
    { ...depth, frame: 12, frameCount: 240, etaSeconds: 75.4 },
    { ...depth, etaSeconds: -3 },
    { ...depth, frame: 0, frameCount: 0 },
  ].map(describeDepthProgress);
  expect(texts).toEqual(['第 12 / 240 帧 · 预计剩余 1 分 15 秒', '预计剩余 0 秒', '正在生成深度画面']);
});

// Technical errors are put in words by their cause: the server, the connection or the disk. A
// message already written for the user passes unchanged.
test.each([
  ['HTTP 500: Internal Server Error', '识别运行库下载失败，下载服务器暂时出错，请稍后点「重试」'],
  ['connect ECONNREFUSED 127.0.0.1:9', '识别运行库下载失败，请检查网络后点「重试」'],
  ['ENOSPC: no space left on device, write', '磁盘空间不足，请清理后重试'],
  ['这个版本不包含黑白深度视频所需的组件', '这个版本不包含黑白深度视频所需的组件'],
])('a download that ends with "%s" tells the user what to do', async (error, text) => {
  const source = {
    ensure: async () => ({ state: 'failed' as const, percent: 0, error }),
    subscribe: () => () => {},
  };
  const ensured = ensureDepthModels(() => {}, new AbortController().signal, [source, source]);
  await expect(ensured).rejects.toThrow(text);
});

test('a frame keeps to the range of the one before, and one without any depth is black', () => {
  // Runs evenly from 2 at index 1 to 10 at index 99, with one value beyond each end. The expected
  // range ignores those two outliers.
  const values = Float32Array.from({ length: 101 }, (_, at) => 2 + (at * 8) / 98 - 8 / 98);
  const range = smoothRange(values, { low: 0, high: 8 });
  // The range moves three tenths of the way from the last one: 0 towards 2 gives 0.6, and 8
  // towards 10 gives 8.6.
  expect(range).toEqual({ low: expect.closeTo(0.6), high: expect.closeTo(8.6) });
  // 6.6 lies at (6.6 - 0.6) / 8 = 0.75 of the range, and 0.75 × 255 gives 191. Values outside the
  // range are clamped to black or white.
  expect([...toGreyPixels(Float32Array.of(0, 6.6, 9), range)]).toEqual([0, 191, 255]);
  // A cut to a wide shot.
  expect(smoothRange(values, { low: 30, high: 60 })).toEqual(smoothRange(values, undefined));
  // Low and high are equal here, so there is no span to divide by.
  const flat = new Float32Array(4).fill(3);
  expect([...toGreyPixels(flat, smoothRange(flat, undefined))]).toEqual([0, 0, 0, 0]);
});

test('a film that only the page can read is sent, its progress never falls, and a cancelled job is cleaned up', async () => {
  const gone = new AbortController();
  const info = { frameCount: 2, fps: 25, width: 1, height: 1, hasAudio: false, durationSeconds: 1 };
  const prepare = vi
    .fn()
    .mockResolvedValueOnce({ success: false, needsBytes: true })
    .mockResolvedValue({ success: true, info });
  const bridge = {
    prepare,
    readFrame: async () => ({ success: true as const, data: new Uint8Array(1) }),
    writeFrame: async () => ({ success: true }),
    encode: vi
      .fn()
      .mockResolvedValueOnce({ success: false, error: '磁盘空间不足，请清理后重试' })
      .mockResolvedValue({ success: true, path: '/root/videos/a.mp4' }),
    cancel: vi.fn(async () => ({ success: true })),
    onProgress: () => () => {},
    ensureModel: vi.fn(),
    onModelStatus: vi.fn(),
  };
  const dispose = vi.fn();
  const estimate = async () => ({ width: 1, height: 1, data: new Float32Array(1) });
  const collaborators = {
    bridge,
    createEstimator: async () => ({ estimate, dispose }),
    rootPath: async () => '/root',
    readSource: async () => new Uint8Array(3),
    now: () => 1,
  };
  const percents: number[] = [];
  const order = { sourceUrl: 'blob:a', signal: gone.signal };
  const onProgress = ({ percent }: { percent: number }) => void percents.push(percent);
  const make = () => makeDepthVideo({ ...order, onProgress }, collaborators);
  await expect(make()).rejects.toThrow('磁盘空间不足');
  // The frames are there: only the last step is done again.
  expect(await make()).toBe('/root/videos/a.mp4');
  // Two calls to prepare belong to the first run, without and then with the bytes; the retry makes
  // none. The failed encoding didn't cancel the job, as that would have thrown away the frames the
  // retry needs.
  expect([prepare, bridge.cancel].map(call => call.mock.calls.length)).toEqual([2, 0]);
  expect([prepare.mock.lastCall?.[0].videoData.length, percents]).toEqual([3, [50, 95, 100]]);

  // Aborting from the first progress report stops the job in the middle of its work.
  const second = makeDepthVideo({ ...order, onProgress: () => gone.abort(new Error('停')) }, collaborators);
  await expect(second).rejects.toThrow('停');
  expect([bridge.cancel, dispose].map(call => call.mock.calls.length)).toEqual([1, 2]);
});
