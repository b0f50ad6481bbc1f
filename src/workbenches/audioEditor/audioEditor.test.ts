/*
 * Checks the rules behind the audio editor without rendering anything: the trimmed window, the
 * speed scale, the refusal of edits and the list of sounds to join. The functions are called with
 * plain values, and their results are compared directly, mostly at the edges of the allowed
 * ranges.
 */
import { expect, test } from 'vitest';
import type { AudioConcatClip } from '../mediaTasks/records';
import { addClips, moveClip } from './concat/clipList';
import {
  fitWindow,
  initialWindow,
  positionOfSpeed,
  readSpeed,
  setEdge,
  speedAtPosition,
  speedSteps,
  stepSpeed,
  validateAudioEdit,
} from './edit/rules';

// A window that reaches past the end is shifted back with its length kept: 3 to 9 is 6 s long and
// becomes 2 to 8 in a sound of 8 s. One of 9 s doesn't fit at all and becomes the whole sound.
test.each([
  // A window that was asked for before the length was known.
  [{ start: 0, end: 0 }, 30, initialWindow(30)],
  [{ start: 3, end: 5 }, 8, { start: 3, end: 5 }],
  [{ start: 3, end: 9 }, 8, { start: 2, end: 8 }],
  [{ start: 3, end: 12 }, 8, { start: 0, end: 8 }],
])('the window %o in a sound of %d s', (window, duration, expected) => {
  expect(fitWindow(window, duration)).toEqual(expected);
});

// A start put inside the window shortens it: 4 gives 4 to 10. Put behind the end, it takes the 10
// s along, so 50 gives 50 to 60, while 97 is cut off at 100. An end put on the start leaves 0.1 s.
test.each([
  ['start', 4, { start: 4, end: 10 }],
  ['start', 50, { start: 50, end: 60 }],
  ['start', 97, { start: 97, end: 100 }],
  ['end', 70, { start: 0, end: 70 }],
  ['end', 0, { start: 0, end: 0.1 }],
] as const)('the %s of a window is put at %d s', (edge, time, expected) => {
  expect(setEdge({ start: 0, end: 10 }, edge, time, 100)).toEqual(expected);
});

test('speeds lie on a logarithmic scale, and what is typed or stepped stays in its range', () => {
  // The range from 0.25 to 4 is a factor of 16, so the middle is 0.25 × √16 = 1. NaN falls back to
  // 1 too.
  expect([0, speedSteps / 2, speedSteps, Number.NaN].map(speedAtPosition)).toEqual([0.25, 1, 4, 1]);
  expect([0.25, 0.5, 1, 4].map(positionOfSpeed)).toEqual([0, speedSteps / 4, speedSteps / 2, speedSteps]);
  expect(['1.5', ' 9 ', '', 'abc'].map(readSpeed)).toEqual([1.5, 4, undefined, undefined]);
  // Steps land on multiples of 0.05: 1.12 goes up to 1.15, not to 1.17.
  expect([stepSpeed(1.1, 1), stepSpeed(1.1, -1), stepSpeed(1.12, 1), stepSpeed(0.25, -1)]).toEqual([
    1.15, 1.05, 1.15, 0.25,
  ]);
});

test('what the task would drop is refused before', () => {
  // In floating point 0.3 − 0.2 is slightly less than 0.1, so the check of the shortest window has
  // to tolerate rounding.
  const trim = { mode: 'trim' as const, selection: { start: 0.2, end: 0.3 }, speed: 1, duration: 5 };
  const speed = { ...trim, mode: 'speed' as const, selection: null, speed: 2 };
  expect([trim, speed].map(state => validateAudioEdit(state).refusal)).toEqual([undefined, undefined]);
  const refused = [
    { ...trim, selection: { start: 0.2, end: 0.25 } },
    { ...trim, selection: null },
    { ...trim, duration: 0 },
    { ...speed, duration: 0 },
    { ...speed, duration: 0.05 },
    { ...speed, speed: 1 },
  ];
  // Keeps the states that were let through, so a failure prints exactly those.
  expect(refused.filter(state => !validateAudioEdit(state).refusal)).toEqual([]);
});

test('a list of sounds holds 20, and a row moves only to where another is', () => {
  const clips = (...ids: number[]): AudioConcatClip[] =>
    ids.map(id => ({ id: String(id), source: 'local', name: '' }));
  // Ids 0 to 18 fill 19 places. Of the three clips added next, one fits and the notice counts two.
  const many = clips(...Array(19).keys());
  const full = addClips(many, clips(20, 21, 22));
  expect([full.clips.length, full.clips.at(-1)?.id, full.notice]).toEqual([
    20,
    '20',
    '最多 20 段，已忽略多出的 2 段',
  ]);
  const ids = (from: number, to: number) => moveClip(clips(1, 2, 3), from, to).map(({ id }) => id);
  expect([ids(0, 2), ids(2, 0), ids(1, 1), ids(0, 3), ids(0, -1)]).toEqual([
    ['2', '3', '1'],
    ['3', '1', '2'],
    ['1', '2', '3'],
    ['1', '2', '3'],
    ['1', '2', '3'],
  ]);
});
