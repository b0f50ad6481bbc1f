import { audioClip, sceneTracks, seconds, track, videoClip } from '@tests/builders/cut';
import { openCut } from '@tests/builders/openCut';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { mediaTimeToSeconds } from '../model/time';

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  vi.stubGlobal('requestAnimationFrame', (tick: () => void) => setTimeout(tick, 25));
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('the playhead steps by frames, follows a seek, ends at the end and starts again from 0', () => {
  const { playback } = openCut({ main: [videoClip('a')] });
  const [updates, seeks] = [vi.fn(), vi.fn()];
  playback.onUpdate(updates);
  playback.onSeek(seeks);
  playback.play();
  vi.advanceTimersByTime(1025);
  expect(updates).toHaveBeenLastCalledWith(seconds(1.025));
  expect(playback.getCurrentTime()).toBe(seconds(31 / 30));

  playback.seek({ time: seconds(4) });
  vi.advanceTimersByTime(500);
  expect(playback.getCurrentTime()).toBe(seconds(4.5));
  vi.advanceTimersByTime(2000);
  expect([playback.getIsPlaying(), playback.getCurrentTime(), vi.getTimerCount()]).toEqual([
    false,
    seconds(5),
    0,
  ]);
  expect(seeks.mock.calls).toEqual([[seconds(4)], [seconds(5)]]);

  playback.play();
  expect([playback.getIsPlaying(), playback.getCurrentTime()]).toEqual([true, 0]);
});

test('under a longer muted speech the film ends with its pictures, and the playhead can go further', () => {
  const speeches = track('speeches', [audioClip('speech', { length: 20 })], { muted: true });
  const { playback } = openCut({ main: [videoClip('a')], audio: [speeches] });
  const state = () => [playback.getIsPlaying(), playback.getCurrentTime()];
  playback.play();
  vi.advanceTimersByTime(6000);
  expect(state()).toEqual([false, seconds(5)]);
  playback.play();
  playback.seek({ time: seconds(12) });
  vi.advanceTimersByTime(100);
  expect(state()).toEqual([false, seconds(12)]);
});

test('with few frames the picture stays as close to sound that runs slower than the page', () => {
  vi.stubGlobal('requestAnimationFrame', (tick: () => void) => setTimeout(tick, 100));
  const { playback, audio } = openCut({ main: [videoClip('a', { length: 20 })] });
  const start = performance.now();
  const heard = () => ((performance.now() - start) / 1000) * 0.98;
  vi.spyOn(audio, 'getHeardSeconds').mockImplementation(heard);
  playback.play();
  vi.advanceTimersByTime(10_000);
  expect(Math.abs(mediaTimeToSeconds({ time: playback.getClockTime() }) - heard())).toBeLessThan(0.01);
});

test('a timeline that shrinks under the playhead stops it, and an empty one does not play', () => {
  const { playback, timeline } = openCut({ main: [videoClip('a')] });
  playback.seek({ time: seconds(3) });
  playback.play();
  timeline.updateTracks(sceneTracks());
  playback.play();
  expect([playback.getIsPlaying(), playback.getCurrentTime(), vi.getTimerCount()]).toEqual([false, 0, 0]);
});

test('unmuting brings back the last volume that could be heard', () => {
  const { playback } = openCut();
  playback.setVolume({ volume: 0.4 });
  playback.setVolume({ volume: -1 });
  expect(playback.isMuted()).toBe(true);
  playback.toggleMute();
  expect([playback.isMuted(), playback.getVolume()]).toEqual([false, 0.4]);
});
