/*
 * Checks the frame cache and the filmstrip store in a browser, on films generated for each test.
 * Counting films carry their frame number in the picture, so the tests read from the pixels which
 * frame they were given. The colour test compares corners with ffmpeg's own decoding instead.
 */
import { countingFilm, ffmpeg, frameNumber } from '@tests/builders/films';
import { expect, onTestFinished, test } from 'vitest';
import { FilmstripStore } from './filmstripStore';
import { VideoFrameCache } from './videoFrameCache';

function numberOn(picture?: CanvasImageSource): number | undefined {
  const context = new OffscreenCanvas(8, 1).getContext('2d');
  if (!picture || !context) return undefined;
  // Squeezes the whole picture into eight pixels in a row. Of their 32 RGBA bytes, the next line
  // passes on the eight red ones.
  context.drawImage(picture, 0, 0, 8, 1);
  return frameNumber(context.getImageData(0, 0, 8, 1).data.filter((_, index) => index % 4 === 0));
}

function newCache(): VideoFrameCache {
  const cache = new VideoFrameCache();
  onTestFinished(() => cache.clearAll());
  return cache;
}

const count = (from: number, length: number, step = 1) =>
  Array.from({ length }, (_, index) => from + index * step);

test.each(['film.mp4', 'film.webm'])(
  '%s gives the right frame forward, fast, backward and after jumps',
  async name => {
    // Key frames up to 100 frames apart make steps back and jumps cross long stretches of film.
    // The list runs from 0 to 39 singly, from 40 to 97 by threes, from 96 down to 52, and then
    // jumps about.
    const [file, cache] = [await countingFilm(name, { options: '-g 100' }), newCache()];
    const wanted = [
      ...count(0, 40),
      ...count(40, 20, 3),
      ...count(96, 45, -1),
      52,
      53,
      54,
      3,
      90,
      3,
      119,
      118,
      119,
      0,
    ];
    const shown = [];
    // Each request is awaited, because one that is overtaken wouldn't be decoded. Frame 500 would
    // be at 16.7 s, past the end, where the last frame, 119, has to show.
    for (const frame of [...wanted, 500]) {
      shown.push(numberOn((await cache.getFrameAt({ mediaId: 'film', file, time: frame / 30 }))?.canvas));
    }
    expect(shown).toEqual([...wanted, 119]);
  },
);

test.each([
  ['an upright film', '', 0, null],
  ['a turned film', '', 90, null],
  ['a smaller picture of a film on its head', '', 180, 64],
  ['a turned film that is not I420', '-pix_fmt yuv444p', 270, null],
])('%s has the colours that ffmpeg gives it, forward and back', async (_, options, turn, maxWidth) => {
  // Only the top left quarter is blue, so a wrong turn puts it in another corner.
  const quarters = 'color=red:s=128x72,drawbox=w=64:h=36:c=0x2060c0:t=fill';
  const film = await ffmpeg(`-f lavfi -i ${quarters} -t 1 -colorspace smpte170m ${options}`, 'film.mp4');
  // Copying the stream leaves the coded pictures alone and changes just the rotation they are
  // tagged with.
  const file = await ffmpeg(`-i input -c copy -metadata:s:v rotate=${turn}`, 'turned.mp4', film);
  // One pixel for each quarter, four bytes each: 16 levels, with the rotation applied by ffmpeg.
  const line = '-i input -frames:v 1 -vf format=rgba,scale=2:2:flags=neighbor -f rawvideo';
  const corners = [...new Uint8Array(await (await ffmpeg(line, 'corners', file)).arrayBuffer())];
  const cache = newCache();
  cache.setDecodeMaxWidth({ maxWidth });
  // The first time is reached by running forward. The second is 0.1 s earlier, so it comes from
  // the frames kept for stepping back.
  for (const time of [0.5, 0.4]) {
    const frame = await cache.getFrameAt({ mediaId: 'film', file, time });
    const context = new OffscreenCanvas(2, 2).getContext('2d');
    if (frame) context?.drawImage(frame.canvas, 0, 0, 2, 2);
    // Twelve levels leave room for rounding between two decoders, yet are fewer than the 20 by
    // which a wrong matrix moves the greens.
    expect([...(context?.getImageData(0, 0, 2, 2).data ?? [])]).toEqual(
      corners.map(level => expect.toSatisfy((found: number) => Math.abs(found - level) <= 12)),
    );
  }
});

test('of a burst only the newest request decodes; derived keys are decoders of their own and go with the film', async () => {
  const [file, cache] = [await countingFilm('film.mp4'), newCache()];
  cache.setDecodeMaxWidth({ maxWidth: 64 });
  const ask = (mediaId: string, time: number) => cache.getFrameAt({ mediaId, file, time });
  const frames = await Promise.all([ask('film', 1), ask('film#again', 3), ask('film', 2), ask('film2', 0)]);
  // The request for second 1 is overtaken by that for second 2 before any frame is at hand, so it
  // gets undefined. The other two have keys of their own and decode: 3 s at 30 frames a second is
  // frame 90.
  expect(frames.map(frame => numberOn(frame?.canvas))).toEqual([undefined, 90, 60, 0]);
  expect(frames[1]?.canvas).toMatchObject({ width: 64, height: 36 });

  const underWay = ask('film', 0.5);
  cache.clearVideo({ mediaId: 'film' });
  await underWay;
  // The decoder left is that of `film2`, whose key begins with `film` but not with `film#`. The
  // request under way has to settle without rejecting.
  expect(cache.getStats().totalSinks).toBe(1);
});

test.each([
  ['未找到视频轨道', () => ffmpeg('-f lavfi -i sine=d=1', 'sound.m4a')],
  ['视频编码格式不支持解码', () => countingFilm('old.mov', { seconds: 1, options: '-c:v mpeg4' })],
  ['视频文件无法读取', async () => new Blob(['no film at all'])],
])('a file is refused with %s', async (message, make) => {
  await expect(newCache().getFrameAt({ mediaId: 'film', file: await make(), time: 0 })).rejects.toThrow(
    message,
  );
});

test('two pieces of one film both get their filmstrips', async () => {
  const [file, store, mediaId] = [await countingFilm('film.mp4'), new FilmstripStore(), 'film'];
  // The times are out of order, so the test also shows that pictures keep to their own keys after
  // sorting. The second request follows within the delay and mustn't replace the first.
  store.request({ mediaId, file, times: [1, 0], viewId: 'left' });
  store.request({ mediaId, file, times: [3], viewId: 'right' });
  const peek = () => store.peek({ mediaId, times: [0, 1, 3] });
  await expect.poll(() => store.getVersion() > 0 && peek().every(Boolean)).toBe(true);
  const tiles = peek().map(async url =>
    numberOn(await createImageBitmap(await (await fetch(url ?? '')).blob())),
  );
  expect(await Promise.all(tiles)).toEqual([0, 30, 90]);
  store.clear({ mediaId });
  expect(peek()).toEqual([null, null, null]);
});
