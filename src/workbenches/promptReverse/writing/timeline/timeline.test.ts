/*
 * Checks how shots get their times and how subtitles are kept or removed, on small analyses built
 * by the helpers below. The timeline and subtitle functions change their input in place, so the
 * tests read the shots from the analysis afterwards, and the observed film comes from a function
 * that builds it anew.
 */
import { expect, it } from 'vitest';
import type { Analysis, Storyboard } from '../../records';
import { fitStoryboardsToShots } from './fitStoryboardsToShots';
import { normalizeStoryboardTimeline } from './normalizeStoryboardTimeline';
import { applySubtitlePolicy } from './subtitlePolicy';

const shot = (start_ms: unknown, end_ms: unknown, fields: Storyboard = {}): Storyboard => ({
  start_ms,
  end_ms,
  ...fields,
});
const shotsOf = ({ storyboards }: Analysis) => storyboards as Storyboard[];
const timesOf = (analysis: Analysis) => shotsOf(analysis).map(({ start_ms, end_ms }) => [start_ms, end_ms]);

// Five untimed shots in 250 ms: the first two take 0 to 100 and 100 to 200, the others find only
// 50 ms left and are dropped, and the second then grows to 250. In a film of 40 ms the first shot
// stays although it is below the least length.
it.each<[string, Storyboard[], number, number[][]]>([
  [
    'stretches a shot that ends too early',
    [shot(0, 1000), shot(500, 900), shot(1100, 1200)],
    3000,
    [
      [0, 1000],
      [1000, 1100],
      [1100, 3000],
    ],
  ],
  [
    'drops shots that don’t fit',
    [1, 2, 3, 4, 5].map(() => shot(null, null)),
    250,
    [
      [0, 100],
      [100, 250],
    ],
  ],
  ['keeps one shot of the shortest film', [shot(0, 0), shot(0, 0)], 40, [[0, 40]]],
])('the timeline %s', (_, storyboards, duration, times) => {
  const analysis = normalizeStoryboardTimeline({ storyboards }, duration);
  expect(timesOf(analysis)).toEqual(times);
  expect(shotsOf(analysis).map(({ number }) => number)).toEqual(times.map((_, index) => index + 1));
});

// Seconds are rounded to two decimals: 10.004 becomes 10 and 2.346 becomes 2.35. The empty shot
// shows that missing times end up spanning the film.
it.each([
  [10_004, 10],
  [2346, 2.35],
])('%i ms are %d seconds', (duration, seconds) =>
  expect(shotsOf(normalizeStoryboardTimeline({ storyboards: [{}] }, duration))).toMatchObject([
    { estimated_seconds: seconds, bgm: '无 BGM', visible_texts: [] },
  ]),
);

const observed = (): Analysis => ({
  storyboards: [
    shot(0, 4000, { scene: '海边', subjects: ['甲'], lighting_profile: { quality: '柔和' } }),
    shot(4000, 9000, { scene: '海边', subjects: ['甲', '乙'], action: '挥手' }),
    shot(9000, 10_000, { scene: '街道', dialogue_segments: [{ text: '走', start_ms: 8800, end_ms: 9600 }] }),
  ],
});

// Only the cut at 6000 divides the film; those at 150 and 9900 lie too near its ends. The shot
// from 4000 to 9000 falls on both sides and gives its subjects to the first part and its action to
// the second. The light was seen only in the first 4 of 6 seconds, so its text names them. The
// dialogue keeps its times in the film.
it('makes one shot of what was observed between two cuts', () => {
  const analysis = fitStoryboardsToShots(observed(), 10_000, [150, 6000, 9900], {
    forceDetectedIntervals: true,
  });
  expect(shotsOf(analysis)).toMatchObject([
    {
      start_ms: 0,
      end_ms: 6000,
      scene: '海边',
      subjects: ['甲', '乙'],
      lighting_profile: { quality: '0-4秒：柔和' },
    },
    {
      start_ms: 6000,
      end_ms: 10_000,
      scene: '海边；街道',
      action: '挥手',
      dialogue_segments: [{ start_ms: 8800, end_ms: 9600 }],
    },
  ]);
});

// The cut at 100 is too near the start to count, so the flag alone decides between one shot and
// three.
it('without cuts, a watched film is one shot, and an unwatched one keeps its models’ shots', () => {
  const timesWith = (forceDetectedIntervals: boolean) =>
    timesOf(fitStoryboardsToShots(observed(), 10_000, [100], { forceDetectedIntervals }));
  expect(timesWith(true)).toEqual([[0, 10_000]]);
  expect(timesWith(false)).toHaveLength(3);
});

const subtitle = { text: '你好', start_ms: 100, end_ms: 900, evidence: 'F01' };

// The second subtitle repeats the first and vanishes silently, while the third is refused for its
// lack of evidence. The second shot has no list at all, which is reported, unlike an empty one.
it('keeps wanted subtitles that were seen, and says what is missing once', () => {
  const analysis: Analysis = {
    warnings: ['别的'],
    storyboards: [
      shot(0, 1000, { subtitles: [subtitle, { ...subtitle }, { ...subtitle, evidence: '' }] }),
      shot(1000, 2000),
    ],
  };
  applySubtitlePolicy(analysis, true);
  expect(shotsOf(analysis)[0]?.subtitles).toEqual([{ ...subtitle, location: '', style: '' }]);
  const unsure = [
    '分镜 1：字幕缺少画面证据，未生成该段字幕。',
    '分镜 2：字幕分析未完成：缺少 subtitles 字段，未生成字幕。',
  ];
  expect(analysis).toMatchObject({ subtitle_uncertainties: unsure, warnings: ['别的', ...unsure] });
});

// The warnings repeat one doubt of the whole analysis and one of the shot, the latter with its
// number. Both go, and the unrelated one stays.
it('leaves nothing of unwanted subtitles', () => {
  const analysis: Analysis = {
    subtitle_uncertainties: ['看不清'],
    warnings: ['看不清', '分镜 1：太小', '别的'],
    storyboards: [
      shot(0, 1000, {
        subtitles: [subtitle],
        subtitle_uncertainties: ['太小'],
        visible_texts: ['出口', { text: '你好', type: '字幕' }],
      }),
    ],
  };
  applySubtitlePolicy(analysis, false);
  expect(analysis).toMatchObject({
    excluded_caption_texts: ['你好'],
    warnings: ['别的'],
    subtitle_uncertainties: [],
    storyboards: [{ subtitles: [], visible_texts: ['出口'], subtitle_uncertainties: [] }],
  });
});
