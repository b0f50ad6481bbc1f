import {
  audioClip,
  imageClip,
  mediaAsset,
  sceneTracks,
  seconds,
  textClip,
  track,
  videoClip,
} from '@tests/builders/cut';
import { expect, test } from 'vitest';
import { isVisualElement } from './elements';
import { frameDuration, frameRateFromNumber, snapTimeToFrame } from './frames';
import { lastFrameTime, withoutUnused } from './shownFrames';
import { formatTimecode, parseTimecode } from './timecode';
import {
  computeTracksDuration,
  createTrack,
  getElementsAtTime,
  type TrackType,
  updateElementInTracks,
} from './tracks';

test.each([23.976, 24, 25, 29.97, 30, 59.94, 60])(
  'at %d fps every frame has a timecode that leads back to it',
  rate => {
    const fps = frameRateFromNumber(rate);
    expect((120_000 * fps.denominator) % fps.numerator).toBe(0);
    for (let frame = 0; frame < 4000; frame++) {
      const time = frame * frameDuration(fps);
      expect(parseTimecode({ timeCode: formatTimecode({ time, rate: fps }), fps })).toBe(time);
    }
  },
);

test('timecodes are written as the clock reads, and other texts are refused', () => {
  const fps = frameRateFromNumber(30);
  expect(formatTimecode({ time: seconds(3723.5), rate: fps })).toBe('01:02:03:15');
  expect(formatTimecode({ time: seconds(3723.5), rate: fps, format: 'MM:SS' })).toBe('62:03');
  for (const timeCode of ['', '00:00:01', '00:00:60:00', '00:00:00:30', '00:00:-1:00', 'a:b:c:d']) {
    expect(parseTimecode({ timeCode, fps })).toBeNull();
  }
});

test('times snap to the nearest frame', () => {
  const fps = frameRateFromNumber(30);
  expect([1999, 2001, -100, -3000].map(time => snapTimeToFrame({ time, fps }))).toEqual([0, 4000, 0, -4000]);
});

test.each([
  ['its own', 1, 1, 29],
  ['one that the end cuts short', 1.002, 1, 30],
  ['no black one where a sound is 2 ms longer', 1, 1.002, 29],
  ['nor where a speech ends with a silence, and a title with that', 1, 1.45, 29],
  ['the last of a song that goes on', 1, 2, 59],
])('the last frame of a film: %s', (_, shown, heard, frame) => {
  const cut = sceneTracks({
    overlay: [track('titles', [textClip('title', { length: heard })])],
    main: [imageClip('a', { length: shown })],
    audio: [track('music', [audioClip('song', { length: heard })])],
  });
  expect(lastFrameTime(cut, frameRateFromNumber(30))).toBe(frame * 4000);
});

test.each([
  ['no black one where a logo is hardly longer', 1, 1.2, 29],
  ['a title that goes on', 1, 1.5, 44],
  ['titles without pictures', 0, 0.5, 14],
])('the last frame under what lies above: %s', (_, filled, seen, frame) => {
  const cut = sceneTracks({
    overlay: [track('logos', [imageClip('logo', { length: seen })])],
    main: filled ? [imageClip('a', { length: filled })] : [],
  });
  expect(lastFrameTime(cut, frameRateFromNumber(30))).toBe(frame * 4000);
});

test.each([
  ['lasts a little longer than its picture', 0.5, 0.8, 29],
  ['was drawn out beyond it', 0.5, 2.5, 89],
  ['begins after it, as where a film is still to be laid', 1, 0.3, 38],
])('the last frame under a recognised caption that %s', (_, at, length, frame) => {
  const caption = textClip('caption', { name: 'Caption 1', at, length });
  const cut = sceneTracks({
    overlay: [track('captions', [caption])],
    main: [imageClip('a', { length: 1 })],
  });
  expect(lastFrameTime(cut, frameRateFromNumber(30))).toBe(frame * 4000);
});

const speech = audioClip('speech', { length: 20 });
const muted = { params: { muted: true } };
const title = textClip('title', { at: 5, length: 3 });
const away = videoClip('b', { at: 5, hidden: true });

test.each([
  ['with a longer speech', 20, { audio: [track('speeches', [speech])] }],
  ['whose speech is muted', 5, { audio: [track('speeches', [{ ...speech, ...muted }])] }],
  ['whose speeches are muted', 5, { audio: [track('speeches', [speech], { muted: true })] }],
  ['with a title behind it', 8, { overlay: [track('titles', [title])] }],
  ['with a hidden title', 5, { overlay: [track('titles', [{ ...title, hidden: true }])] }],
  ['with hidden titles', 5, { overlay: [track('titles', [title], { hidden: true })] }],
  ['with a hidden clip that is still heard', 10, { main: [videoClip('a'), away] }],
  ['with a hidden clip that is muted', 5, { main: [videoClip('a'), { ...away, ...muted }] }],
  ['with a hidden clip without sound', 5, { main: [videoClip('a'), { ...away, mediaId: 'silent' }] }],
  ['with nothing to see or hear', 20, { main: [], audio: [track('speeches', [{ ...speech, ...muted }])] }],
])('the length of a film %s', (_, length, given) => {
  const assets = [mediaAsset('film'), mediaAsset('silent', { hasAudio: false })];
  const film = withoutUnused(sceneTracks({ main: [videoClip('a')], ...given }), assets);
  expect(computeTracksDuration(film)).toBe(seconds(length));
});

test('a new track has only the switches of its type', () => {
  expect(createTrack({ id: 't', type: 'audio' })).not.toHaveProperty('hidden');
  expect(createTrack({ id: 't', type: 'text' })).not.toHaveProperty('muted');
  expect(() => createTrack({ id: 't', type: 'smell' as TrackType })).toThrow('Unsupported track type: smell');
});

const tracks = sceneTracks({
  overlay: [track('titles', [textClip('title', { at: 5 })])],
  main: [videoClip('a'), videoClip('b', { at: 5 })],
  audio: [track('music', [audioClip('song')])],
});

test('an update rebuilds only the path to its element', () => {
  const hide = (trackId: string, elementId: string) =>
    updateElementInTracks({
      tracks,
      trackId,
      elementId,
      elementPredicate: isVisualElement,
      update: element => ({ ...element, hidden: true, effects: element.effects }),
    });
  const next = hide('main', 'b');
  expect(next.main.elements[1]).toMatchObject({ hidden: true });
  expect(next.main.elements[0]).toBe(tracks.main.elements[0]);
  expect(next.overlay).toBe(tracks.overlay);
  expect(hide('nowhere', 'b')).toBe(tracks);
  expect(hide('music', 'song')).toBe(tracks);
});

test('on a seam, the time belongs to the clip that starts there', () => {
  expect(getElementsAtTime(tracks, seconds(5)).map(ref => ref.elementId)).toEqual(['title', 'b']);
});
