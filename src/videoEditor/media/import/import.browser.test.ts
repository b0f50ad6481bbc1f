import { countingFilm, ffmpeg } from '@tests/builders/films';
import { expect, test } from 'vitest';
import { FrameDecoder } from '../video/FrameDecoder';
import { importMediaFiles } from './importMediaFiles';

const importOne = async (file: File) => (await importMediaFiles({ files: [file] }))[0];

test('a recording that begins with the time of its station is as long as what it shows', async () => {
  const sound = "aevalsrc='0.6*sin(2*PI*440*t)'";
  const options = '-c:v libx264 -output_ts_offset 36000';
  const film = await countingFilm('tv.ts', { seconds: 3, sound, options });
  const asset = await importOne(new File([film], 'tv.ts', { type: 'video/mp2t' }));
  expect(asset).toMatchObject({ type: 'video', name: 'tv.ts', hasAudio: true, fps: 30 });
  expect(asset?.duration).toBeCloseTo(3, 0);
  const decoder = await FrameDecoder.open({ file: asset?.file ?? new Blob(), maxWidth: null });
  expect((await decoder.resolveFrame(1))?.timestamp).toBeCloseTo(1, 1);
  decoder.close();
});

test.each([
  ['a broadcast rate', { fps: 29.97 }, 30_000 / 1001],
  [
    'a screen on which little moves',
    { fps: 30, filter: "select='lt(mod(t,1),0.5)'", options: '-fps_mode vfr' },
    30,
  ],
])('%s is told from the usual distance between frames', async (_, given, fps) =>
  expect((await importOne(await countingFilm('film.mp4', given)))?.fps).toBeCloseTo(fps, 3),
);

test('a film file that holds a sound alone is a sound', async () => {
  const voice = await ffmpeg("-f lavfi -i aevalsrc='0.6*sin(2*PI*440*t)':d=2 -f webm", 'voice.webm');
  expect(await importOne(new File([voice], 'voice.webm', { type: 'video/webm' }))).toMatchObject({
    type: 'audio',
    duration: expect.closeTo(2, 1),
  });
});
