/*
 * Runs the film clock on a real video element, with a film that has gaps between its frames.
 */
import { countingFilm } from '@tests/builders/films';
import { expect, onTestFinished, test } from 'vitest';
import { createFilmClock } from './filmClock';

test('each step shows another frame, also where a phone has left one out', async () => {
  const options = '-fps_mode vfr -pix_fmt yuv420p';
  // Leaves out frame 3 and frames 13 to 50. A step from 2 to 3 still shows 2, so it goes on to 4;
  // a step back from 4 ends at 2.
  const filter = 'select=not(eq(n\\,3)+between(n\\,13\\,50))';
  const film = await countingFilm('phone.mp4', { seconds: 2, filter, options });
  const video = document.createElement('video');
  document.body.append(video);
  onTestFinished(() => video.remove());
  const isReady = new Promise(resolve => video.addEventListener('loadeddata', resolve));
  video.src = URL.createObjectURL(film);
  await isReady;
  const clock = createFilmClock(video, () => 30);
  onTestFinished(clock.stop);
  const frames: number[] = [];
  for (const step of [1, 1, 1, 1, -1, -1]) frames.push(Math.round((await clock.step(step)) * 30));
  expect(frames).toEqual([1, 2, 4, 5, 4, 2]);
  // Who turns back while the next frame is still looked for stays there.
  await clock.show(12 / 30);
  // The second step counts from 13, which is on its way, and so asks for 12; the first then stops
  // looking further.
  await Promise.all([clock.step(1), clock.step(-1)]);
  expect(Math.round(clock.time() * 30)).toBe(12);
});
