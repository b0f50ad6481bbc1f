/*
 * Checks three rules of the timeline's view: ruler labels agree with the timecode, the nearest
 * edge decides a snap, and rows keep their places while others come and go. Each table row is a
 * case of its own.
 */
import { sceneTracks, seconds, track } from '@tests/builders/cut';
import { expect, test } from 'vitest';
import { frameRateFromNumber } from '../../model/frames';
import { formatTimecode } from '../../model/timecode';
import { keepPlaces, layoutRows, type Row } from './rows';
import { listRulerTicks } from './rulerTicks';
import { MAX_ZOOM, pixelsToTime, timeToPixels } from './scale';
import { type SnapPoint, snapEdges } from './snapping';

test.each([30, 25, 29.97, 23.976, 59.94])('at %s fps the ruler reads as the timecode does', rate => {
  const fps = frameRateFromNumber(rate);
  for (const zoomLevel of [0.3, 1, 4, 8, MAX_ZOOM]) {
    // The stretch runs across the ten-minute mark and past 10:30, so both labels must turn up at
    // each zoom.
    const [left, right] = [timeToPixels(seconds(599.9), zoomLevel), timeToPixels(seconds(640), zoomLevel)];
    const ticks = listRulerTicks({ zoomLevel, fps, left, right });
    // No two ticks may share a position.
    expect(new Set(ticks.map(({ x }) => x)).size).toBe(ticks.length);
    expect(ticks.map(({ label }) => label)).toEqual(expect.arrayContaining(['10:00', '10:30']));
    if (zoomLevel < 4) continue;
    for (const { x, label } of ticks.filter(tick => tick.label)) {
      // Rounding to whole pixels can put a tick up to half a pixel before its time. Reading 0.6 px
      // further right gets past that, so the timecode doesn't show the frame before.
      const time = pixelsToTime(x + 0.6, zoomLevel);
      const [, minutes, second, frame] = formatTimecode({ time, rate: fps }).split(':');
      // On a full second the label is minutes and seconds; between them it is the frame without a
      // leading zero, so frame "05" reads "5f".
      expect(label).toBe(frame === '00' ? `${minutes}:${second}` : `${Number(frame)}f`);
    }
  }
});

// The points lie at 100 and 200 and the reach is 5: 95 just snaps, while 94 and 206 are each 6
// away and don't.
test.each([
  ['the nearer edge decides', [97, 199], 1, 200],
  ['of two that are as near, the first', [98, 202], 2, 100],
  ['the reach counts in', [95], 5, 100],
  ['beyond it nothing snaps', [94, 206], 0, undefined],
])('snapping: %s', (_name, edges, delta, time) => {
  const snapPoints = [100, 200].map((at): SnapPoint => ({ time: at, type: 'element-start' }));
  const snapped = snapEdges({ edges, delta: 0, snapPoints, maxSnapDistance: 5 });
  expect([snapped.delta, snapped.snapPoint?.time]).toEqual([delta, time]);
});

const topsOf = (rows: readonly Row[]) => new Map(rows.map(({ track, top }) => [track.id, top]));

test.each([
  ['a row that goes leaves room', 'ab', ['b'], { b: 32, main: 64 }],
  ['one that opens takes it', 'b', ['b', 'c'], { b: 0, c: 32, main: 64 }],
  [
    'one that opens under the pointed one leaves that where it is',
    'b',
    ['b', 'c'],
    { b: 32, c: 64, main: 96 },
    'b',
  ],
  ['one that comes back stands where it was', '', ['a'], { a: 0, main: 64 }],
  ['two that change places leave none', 'ab', ['b', 'a'], { b: 0, a: 32, main: 64 }],
])('places of rows: %s', (_name, before, now, expected, pointedId?: string) => {
  // A string yields its letters, so 'ab' makes the overlay tracks a and b.
  const rowsOf = (ids: Iterable<string>) =>
    layoutRows(sceneTracks({ overlay: [...ids].map(id => track(id, [], { type: 'text' })) }));
  const tops = topsOf(rowsOf('ab'));
  const earlier = topsOf(keepPlaces(rowsOf(before), tops));
  // Of two entries for one id the later wins, so the places just before the change override the
  // first ones. A row that was gone has only its first place left, which is how `a` returns to 0.
  const rows = keepPlaces(rowsOf(now), new Map([...tops, ...earlier]), pointedId);
  expect(Object.fromEntries(topsOf(rows))).toEqual(expected);
});
