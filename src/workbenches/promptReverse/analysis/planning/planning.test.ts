import { expect, it } from 'vitest';
import { promptReverseTuning } from '@/platform/features/promptReverse/tuning';
import { chooseKeyframes } from './chooseKeyframes';
import { planFrames } from './planFrames';
import { parseSceneScores, selectSceneCuts } from './sceneCuts';
import { splitWindows } from './splitWindows';

const { frames } = promptReverseTuning;

it('reads scene scores from what the media program prints', () => {
  const output = [
    'frame:0    pts:1536    pts_time:0.12',
    'lavfi.scene_score=0.002',
    'lavfi.scene_score=0.9',
    'frame:1    pts:12800   pts_time:1.0004',
    'lavfi.scene_score=0.412000',
  ].join('\n');
  expect(parseSceneScores(output)).toEqual([
    { tsMs: 120, score: 0.002 },
    { tsMs: 1000, score: 0.412 },
  ]);
});

it('cuts where the strongest changes are, but not at the edges or twice in a row', () => {
  const scores = [
    { tsMs: 100, score: 0.9 },
    { tsMs: 2000, score: 0.3 },
    { tsMs: 2400, score: 0.5 },
    { tsMs: 5000, score: 0.2 },
    { tsMs: 7000, score: 0.1 },
  ];
  expect(selectSceneCuts(scores, 10_000, promptReverseTuning)).toEqual([2400, 5000]);
  expect(selectSceneCuts(scores, 400, promptReverseTuning)).toEqual([]);
  const many = Array.from({ length: 100 }, (_, at) => ({ tsMs: 1000 * (at + 1), score: 0.5 }));
  const kept = selectSceneCuts(many, 110_000, promptReverseTuning);
  expect([kept.length, kept[0], kept.at(-1)]).toEqual([30, 1000, 100_000]);
});

it('spreads the frames over the film, with some on both sides of a cut', () => {
  expect(planFrames(400, [], frames)).toEqual([0, 51, 103, 154, 206, 257, 309, 360]);
  const plain = planFrames(10_000, [], frames);
  expect([plain.length, plain[1], plain.at(-1)]).toEqual([15, 707, 9900]);
  const added = planFrames(10_000, [3000, 6500], frames).filter(time => !plain.includes(time));
  expect(added).toEqual([2900, 3000, 3100, 6400, 6500, 6600]);
  expect(planFrames(3_600_000, [], frames)).toHaveLength(32);
});

it.each([
  [10_000, [], [5000]],
  [60_000, [7600, 20_000, 33_000], [7600, 15_000, 22_500, 30_000, 37_500, 45_000, 52_500]],
  [20_000, [300, 1000, 2000, 4000, 7000, 9000, 12_000, 15_000], [7000, 13_333]],
  [4000, [], []],
])('splits %i ms with cuts at %j at %j', (durationMs, cuts, boundaries) => {
  const windows = splitWindows(durationMs, cuts, frames);
  expect(windows.map(({ startMs }) => startMs)).toEqual([0, ...boundaries]);
  expect(windows.map(({ endMs }) => endMs)).toEqual([...boundaries, durationMs]);
});

it('takes the clearest frame of each third, but none beside a cut', () => {
  const qualities = [1, 3, 9, 2, 5, 7, 7];
  const frameAt = (tsMs: number, index: number) => ({ index, tsMs, dataUrl: '', width: 1, height: 1 });
  const choose = (times: number[], cuts: number[] = []) =>
    chooseKeyframes({ frames: times.map(frameAt), cuts, quality: index => qualities[index] ?? 0 }).map(
      ({ index }) => index,
    );
  expect(choose([0, 1000, 2000, 3000, 4000, 5000, 6000])).toEqual([1, 2, 5]);
  expect(choose([0, 1000, 2000, 3000, 4000, 5000, 6000], [1000, 2050])).toEqual([0, 4, 5]);
  expect(choose([0, 1000], [1000])).toEqual([0, 1]);
});
