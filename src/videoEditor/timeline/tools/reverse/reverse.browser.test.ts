import { mediaAsset, seconds, videoClip } from '@tests/builders/cut';
import { countingFilm, ffmpeg, onsets, readFrameNumbers, readSound } from '@tests/builders/films';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { expect, onTestFinished, test } from 'vitest';
import { PrivateFileAdapter } from '@/common/PrivateFileAdapter';
import { EXPORTS_DIRECTORY } from '../../../export/engine/exportFile';
import { useToasts } from '../../../ui/toast';
import { renderReversedClip } from './renderReversedClip';
import { toggleReverse, useReverseJob } from './reverseClip';

const countdown = (from: number, to: number) =>
  Array.from({ length: from - to + 1 }, (_, index) => from - index);

async function reverse(file: Blob, startSeconds: number, endSeconds: number) {
  const { signal } = new AbortController();
  const { film, discard } = await renderReversedClip({
    file,
    startSeconds,
    endSeconds,
    signal,
    onProgress() {},
  });
  onTestFinished(discard);
  return film;
}

const scratchFiles = () => new PrivateFileAdapter(EXPORTS_DIRECTORY).list();

test('every frame comes once, last first, and the sound stays with its pictures', async () => {
  // It ends a second before the picture does.
  const sound = "aevalsrc='0.6*sin(2*PI*440*t)*(between(t,1,1.1)+between(t,3,3.4))':s=44100:d=4";
  const reversed = await reverse(await countingFilm('beeps.mp4', { seconds: 5, sound }), 0.51, 5);
  expect(await readFrameNumbers(reversed)).toEqual(countdown(149, 15));
  expect(onsets(await readSound(reversed))).toEqual([expect.closeTo(1.6, 1.5), expect.closeTo(3.9, 1.5)]);
});

test('a sound that is longer than what is held at once has no seam', async () => {
  const sound = "aevalsrc='0.6*sin(2*PI*220*t)*(between(t,3,4)+between(t,19,22))':s=44100";
  const samples = await readSound(
    await reverse(await countingFilm('long.mp4', { seconds: 23, fps: 2, sound }), 0.5, 23),
  );
  expect(onsets(samples)).toEqual([expect.closeTo(1, 1.5), expect.closeTo(19, 1.5)]);
  // The tone itself moves by 0.017 from one sample to the next.
  const tone = samples.subarray(2 * 48_000, 3 * 48_000);
  expect(tone.findIndex((sample, index) => Math.abs(sample - (tone[index - 1] ?? sample)) > 0.03)).toBe(-1);
});

test('a reversed clip plays a file of its project, and no other is left', async () => {
  const element = videoClip('a', { length: 0.2 });
  const editor = openCut({
    main: [element],
    assets: [mediaAsset('film', { file: await countingFilm('short.mp4', { seconds: 1 }) })],
  });
  onTestFinished(() => editor.media.clearProjectMedia({ projectId: 'cut' }));
  const before = await scratchFiles();
  await toggleReverse(editor, { trackId: 'main', element });
  const [, copy] = editor.media.getAssets();
  expect(tracksOf(editor).main.elements).toMatchObject([{ mediaId: copy?.id }]);
  expect(copy && (await readFrameNumbers(copy.file))).toEqual(countdown(5, 0));
  expect(before).toEqual(expect.arrayContaining(await scratchFiles()));
});

test.each([
  ['an odd size', 'odd.webm', 'scale=129:73', countdown(29, 0)],
  ['a varying rate', 'varying.mp4', "select='lt(n,10)+not(mod(n,10))'", [20, ...countdown(10, 0)]],
])('a silent film of %s', async (_, name, filter, frames) => {
  const film = await countingFilm(name, { seconds: 1, filter, options: '-fps_mode vfr' });
  expect(await readFrameNumbers(await reverse(film, 0, 1))).toEqual(frames);
});

test('a film that is stored on its side comes out upright', async () => {
  const stored = await countingFilm('side.mp4', { seconds: 0.2, filter: 'transpose=clock' });
  const film = await ffmpeg('-i input -c copy -metadata:s:v rotate=90', 'turned.mp4', stored);
  expect(await readFrameNumbers(await reverse(film, 0, 0.2))).toEqual(countdown(5, 0));
});

test.each([
  ['cancelling is silent', true, []],
  ['an unreadable film is reported', false, ['倒放失败']],
])('%s, and the cut stays as it was', async (_, cancels, messages) => {
  const element = videoClip('a', { length: 1, trimStart: seconds(1) });
  const file = cancels ? await countingFilm('plain.mp4') : new File(['nonsense'], 'plain.mp4');
  const editor = openCut({ main: [element], assets: [mediaAsset('film', { file })] });
  const done = toggleReverse(editor, { trackId: 'main', element });
  if (cancels) useReverseJob.getState().job?.cancel();
  await done;
  expect(useToasts.getState().toasts.map(({ message }) => message)).toEqual(messages);
  expect(tracksOf(editor).main.elements).toEqual([element]);
  expect(editor.media.getAssets()).toHaveLength(1);
  expect(useReverseJob.getState().job).toBeNull();
});
