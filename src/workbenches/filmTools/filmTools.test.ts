/*
 * Pins the pure helpers behind the film tools with worked values: time texts, ruler marks,
 * selection history, join order and limits, names, and the clip that a film is extended from. No
 * player or DOM is involved; the tests call the functions directly and compare plain results.
 */
import { expect, test } from 'vitest';
import {
  clampClipEdge,
  extensionHint,
  formatClipClock,
  formatClipLength,
  lastSeconds,
  moveClip,
  stripAround,
} from './extend/extendClip';
import { joinLimitMessage, moveJoinClip } from './logic/joinList';
import { validateRename, videoDisplayName } from './logic/naming';
import { rulerTicks } from './logic/ruler';
import {
  canRedoSelection,
  currentSelection,
  firstSelection,
  pushSelection,
  undoSelection,
} from './logic/selection';
import { currentFrameLabel, formatViewTime, sanitizeFps } from './logic/times';

const labels = (duration: number, zoom: number) =>
  rulerTicks(duration, zoom).flatMap(({ label }) => label ?? []);

test('times read as the player shows them', () => {
  // 61.239 is cut to 61.23, while 0.29 must not fall to 0.28 through its floating-point product.
  expect([0, 61.239, -1, 6000, 0.29].map(formatViewTime)).toEqual([
    '00:00.00',
    '01:01.23',
    '00:00.00',
    '100:00.00',
    '00:00.29',
  ]);
  expect(currentFrameLabel(1.5, 24)).toBe('当前 00:01.50 · 第 36 帧');
  // 29.97 lies within 0.006 of 30000/1001 and becomes it; 25 is about 0.025 away from its slowed
  // rate and stays.
  expect([29.97, 25, Number.NaN, 0].map(sanitizeFps)).toEqual([30000 / 1001, 25, 30, 30]);
});

test('the ruler has a label wherever there is room for one, also for two hours', () => {
  expect(rulerTicks(5, 0).map(({ time, isMajor }) => [time, isMajor])).toEqual([
    [0, true],
    [1, false],
    [2, true],
    [3, false],
    [4, true],
    [5, false],
  ]);
  expect(labels(5, 0)).toEqual(['0:00', '0:02', '0:04']);
  // A label needs half an interval of room behind it: 4.5 + 0.25 fits into 5 s, 5.0 + 0.25
  // doesn't.
  expect(labels(5, 2).slice(-2)).toEqual(['0:04.0', '0:04.5']);
  expect(rulerTicks(0, 0)).toEqual([]);
  // At most 12 intervals fit in view at this zoom, and 7200 / 12 gives 600 s.
  expect(labels(7200, 0).slice(0, 3)).toEqual(['0:00', '10:00', '20:00']);
  expect(labels(7200, 2).length).toBeLessThan(50);
});

test('a new selection drops those that were undone, and one that is the same adds none', () => {
  let history = firstSelection(10);
  for (const entry of [
    { i: 1, o: 9 },
    { i: 1, o: 9 },
    { i: 2, o: 9 },
  ])
    history = pushSelection(history, entry);
  expect(history.hist).toHaveLength(3);
  // Two undos lead back to the first entry, so the push leaves that one and the new one, with
  // nothing to redo.
  history = pushSelection(undoSelection(undoSelection(history)), { i: 0, o: 5 });
  expect([currentSelection(history), canRedoSelection(history)]).toEqual([{ i: 0, o: 5 }, false]);
});

test('the first clip of a join stays first, and its limits are told', () => {
  const clips = ['a', 'b', 'c'];
  expect([moveJoinClip(clips, 1, -1), moveJoinClip(clips, 2, 1), moveJoinClip(clips, 2, -1)]).toEqual([
    clips,
    clips,
    ['a', 'c', 'b'],
  ]);
  const limit = 256 * 1024 * 1024;
  // Nine tiny clips fail by count, one byte too many fails by size, and eight that add up to
  // exactly the limit still pass.
  expect([Array(9).fill(1), [limit, 1], Array(8).fill(limit / 8)].map(joinLimitMessage)).toEqual([
    '最多支持 8 段视频',
    '视频总大小不能超过 256 MB',
    '',
  ]);
});

test('a film is called by its own name, else by its file', () => {
  expect(videoDisplayName(['视频3'], 'asset://C:/clips/%E7%89%87.mp4?x=1')).toBe('片.mp4');
  expect([videoDisplayName([], ''), videoDisplayName(['视频3', ' 海 '], 'asset://a.mp4')]).toEqual([
    '视频',
    '海',
  ]);
  expect([validateRename(' ', '海'), validateRename('山', '海'), validateRename('图片1', '海')]).toEqual([
    { name: '海', changed: false },
    { name: '山', changed: true },
    { error: expect.any(String) },
  ]);
});

test('a clip to go on from is 4 to 30 seconds long, wherever it is dragged', () => {
  expect([lastSeconds(60), lastSeconds(4)]).toEqual([
    { start: 50, end: 60 },
    { start: 0, end: 4 },
  ]);
  const clip = { start: 50, end: 60 };
  // The end stays at 60, so the start may stand from 30 to 56.
  expect([58, 10].map(time => clampClipEdge('start', time, clip, 100))).toEqual([56, 30]);
  expect([51, 99].map(time => clampClipEdge('end', time, clip, 100))).toEqual([54, 80]);
  expect([moveClip(clip, Infinity, 100), moveClip(clip, -5, 100)]).toEqual([
    { start: 90, end: 100 },
    { start: 0, end: 10 },
  ]);
  // The middle, 7195, less 60 would be 7135; the strip is pushed back to 7080 to keep its 120 s
  // inside the film.
  expect([stripAround(clip, 100), stripAround({ start: 7190, end: 7200 }, 7200)]).toEqual([
    { start: 0, end: 100 },
    { start: 7080, end: 7200 },
  ]);
  expect([59.6, 3725, -1].map(formatClipClock)).toEqual(['01:00', '62:05', '00:00']);
  expect(formatClipLength(0)).toBe('0.00 秒');
  expect(extensionHint('', { start: 3, end: 8 })).toBe('对 未命名 的 00:03-00:08 片段进行延长');
});
