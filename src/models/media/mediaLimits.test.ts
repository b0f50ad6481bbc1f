import { expect, it } from 'vitest';
import { checkArkMediaLimits, edgeProblem, validateArkMedia } from './mediaLimits';

it.each([
  ['image', { width: 300, height: 6000 }, /宽高比需在 1:2.5~2.5:1 之间，当前 300×6000/],
  ['image', { width: 6000, height: 2400 }, undefined],
  ['image', { width: 299, height: 400 }, /每边需在 300–6000px 之间，当前 299×400/],
  ['image', { format: 'svg', sizeBytes: 1e9 }, /^图片格式仅支持 .*当前为 svg$/],
  ['image', { sizeBytes: 31 * 1024 * 1024 }, /不能超过 30MB，当前约 31.0MB/],
  ['video', { width: 400, height: 400 }, /总像素需在 .*当前 400×400=160000/],
  ['video', { durationSec: 1.95, sizeBytes: 86 * 1024 * 1024 }, undefined],
  ['audio', { durationSec: 15.15 }, /时长需在 2–15 秒之间，当前约 15.2 秒/],
] as const)('%s %j', (kind, facts, problem) => {
  const found = checkArkMediaLimits(kind, facts);
  if (problem) expect(found).toMatch(problem);
  else expect(found).toBeUndefined();
});

it('an edge limit without an upper end names the lower one only', () => {
  expect(edgeProblem('参考图', { width: 100, height: 300 }, { minEdge: 128, maxRatio: 4 })).toBe(
    '参考图尺寸每边需不小于 128px，当前 100×300',
  );
});

it('a file whose type nobody named is judged by its address', async () => {
  const measures = { measureDimensions: async () => undefined, measureDurationSec: async () => 5 };
  const check = (url: string) => validateArkMedia(url, new Blob(['x']), 'video', measures);
  const unnamed = new Blob(['x'], { type: 'application/octet-stream' });
  await validateArkMedia('https://a.test/clip.mp4?x', unnamed, 'video', measures);
  await validateArkMedia('blob:https://a.test/7', unnamed, 'video', measures);
  await expect(check('https://a.test/clip.mkv')).rejects.toThrow('视频格式仅支持 MP4/MOV，当前为 mkv');
});
