import { expect, it } from 'vitest';
import type { Fields, Storyboard } from '../../records';
import { mergeWindowAnswers } from './mergeWindowAnswers';
import { normaliseWindowAnswer } from './normaliseWindowAnswer';
import { pickWindowFrames } from './pickWindowFrames';

const normalise = (storyboards: Fields[], startMs: number, endMs: number) =>
  normaliseWindowAnswer({ storyboards }, { startMs, endMs }).storyboards as Storyboard[];
const timesOf = (shots: readonly Fields[]) => shots.map(({ start_ms, end_ms }) => [start_ms, end_ms]);

const twoShots = [
  { start_ms: 0, end_ms: 3000 },
  { start_ms: 3000, end_ms: 8000 },
];

it.each([
  [
    'counted from the window’s start',
    twoShots,
    8000,
    16_000,
    [
      [8000, 11_000],
      [11_000, 16_000],
    ],
  ],
  [
    'of the first window',
    twoShots,
    0,
    9000,
    [
      [0, 3000],
      [3000, 9000],
    ],
  ],
  [
    'without times',
    [{}, {}, {}],
    0,
    10_000,
    [
      [0, 100],
      [100, 200],
      [200, 10_000],
    ],
  ],
  [
    'for which there is no room',
    [{}, {}, {}],
    0,
    250,
    [
      [0, 100],
      [100, 250],
    ],
  ],
])('places shots %s', (_, shots, start, end, times) =>
  expect(timesOf(normalise(shots, start, end))).toEqual(times),
);

it('moves what stands in a shot along with it, and cuts it to the shot', () => {
  const [shot] = normalise(
    [
      {
        start_ms: 0,
        end_ms: 8000,
        action_phases: [{ start_ms: 1000, end_ms: 9000 }],
        dialogue_segments: [{ text: '你好' }],
        motion_phases: [{ start_ms: 9000, end_ms: 10_000 }, { start_ms: 0 }],
        subtitles: [{ start_ms: 1200.5, end_ms: 2000 }, { start_ms: 1000, end_ms: 2000 }, '字幕'],
      },
    ],
    8000,
    16_000,
  );
  expect(timesOf(shot?.action_phases as Fields[])).toEqual([[9000, 16_000]]);
  expect(timesOf(shot?.dialogue_segments as Fields[])).toEqual([[8000, 16_000]]);
  expect(timesOf(shot?.motion_phases as Fields[])).toEqual([[9000, 10_000]]);
  expect(timesOf(shot?.subtitles as Fields[])).toEqual([[9000, 10_000]]);
  expect(shot?.subtitle_uncertainties).toEqual([
    '字幕段结构无效，未生成该段字幕。',
    '字幕起止时间无效，未生成该段字幕。',
  ]);
  expect(() => normalise([], 8000, 16_000)).toThrow('AI 未返回 8.0～16.0 秒的分镜结果。');
});

it('merges answers: lists without repeats, other fields from the first that has them, no echoes', () => {
  const shot = (start_ms: number) => ({ start_ms });
  const merged = mergeWindowAnswers(
    [
      { storyboards: [shot(8000)], camera: '平视', subjects: ['女孩'], mood: '', frame_manifest: [1] },
      { storyboards: [shot(0)], camera: ['平视', '俯拍'], mood: '安静', duration_ms: 1 },
    ],
    16_000.7,
  );
  expect(merged).toMatchObject({
    duration_ms: 16_000,
    storyboards: [shot(0), shot(8000)],
    camera: ['平视', '俯拍'],
    subjects: ['女孩'],
    mood: '安静',
  });
  expect(merged).not.toHaveProperty('frame_manifest');
});

it('chooses a frame of each shot, then the farthest ones', () => {
  const frames = Array.from({ length: 10 }, (_, index) => ({
    index,
    tsMs: index * 1000,
    dataUrl: '',
    width: 1,
    height: 1,
  }));
  const quality = (index: number) => (index === 4 ? 9 : 1);
  const pick = (startMs: number, endMs: number, cuts: number[], count: number) =>
    pickWindowFrames(frames, { startMs, endMs }, cuts, { count, quality }).map(({ index }) => index);
  expect(pick(0, 9000, [], 3)).toEqual([0, 4, 9]);
  expect(pick(0, 9000, [3000, 6000], 3)).toEqual([0, 4, 6]);
  expect(pick(0, 8000, [2000, 4000, 6000], 2)).toEqual([0, 6]);
  expect(pick(2100, 2200, [], 4)).toEqual([2]);
});
