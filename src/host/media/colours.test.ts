/*
 * Makes short films and pictures of one known colour, sends them through the media host's calls,
 * and checks the colour of what comes out on a Chromium page. The host, its folder, the page and
 * the films are made once, while the module loads, and all tests share them. The films differ in
 * how they write and name their colours, which are the cases that `colours.ts` tells apart.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { openMediaHost } from '@tests/builders/hostMedia';
import { expectShownColour } from '@tests/builders/shownColour';
import { chromium } from 'playwright';
import { afterAll, test } from 'vitest';
import { toAssetUrl } from '@/common/assetUrl';
import { findChromium } from '../systemPrograms.mjs';
import { colourTags } from './colours';

const { call, close, folder, make, rootPath } = openMediaHost();
const browser = await chromium.launch({ executablePath: findChromium(), args: ['--no-sandbox'] });
const page = await browser.newPage();
afterAll(async () => {
  await browser.close();
  close();
});

const expectColour = (path: string, colour: readonly number[], at?: number) =>
  expectShownColour(page, path, colour, at);

/**
 * Green becomes `0x00c040`, the form in which ffmpeg's `color` source takes it.
 */
const hex = (colour: readonly number[]) => `0x${Buffer.from(colour).toString('hex')}`;
/**
 * Five frames that last one second. The joining test counts on that length.
 */
const plain = (colour: readonly number[], size: string) => `color=${hex(colour)}:s=${size}:r=5:d=1`;
/**
 * Written by BT.709 but read by BT.601, the 192 in this green would come out near 221, so a
 * mixed-up matrix shows.
 */
const green = [0, 192, 64] as const;
const skin = [224, 160, 128] as const;

/** A film as phones make it by default. */
function makeHlg(name: string, colour: readonly number[], size: string) {
  // `zscale` must know what it converts from, so the plain picture is given these names first.
  const tags = 'colorspace=bt709:color_primaries=bt709:color_trc=bt709:range=tv';
  // The colour goes through linear light in floating point, then to BT.2020 and HLG in 10 bits.
  // `npl` is the same as in `toneMapping`, so that white means one brightness on the way there and
  // back.
  const filters = [
    `${plain(colour, size)},scale=out_color_matrix=bt709:out_range=tv,format=yuv444p,setparams=${tags}`,
    'zscale=t=linear:npl=203,format=gbrpf32le',
    'zscale=p=bt2020:t=arib-std-b67:m=bt2020nc:r=tv:npl=203,format=yuv420p10le',
  ];
  // Writes the names into the H.265 stream too. `shownColours` looks for `arib-std-b67` in the
  // film's description to know that tones must be mapped.
  const codes = 'colorprim=bt2020:transfer=arib-std-b67:colormatrix=bt2020nc';
  return make(name, [filters.join(',')], `-c:v libx265 -x265-params log-level=none:${codes}`);
}

const to709 = 'scale=out_color_matrix=bt709:out_range=tv,format=yuv420p';
const toFull = 'scale=out_color_matrix=bt601:out_range=pc,format=yuvj420p';
const oldTags = '-colorspace bt470bg -color_primaries bt470bg -color_trc smpte170m';
const hd = make('hd.mp4', [`${plain(green, '1280x720')},${to709}`], colourTags.join(' '));
/**
 * Films that name no colours are taken for BT.709 from 720 rows up and for smpte170m below, so
 * `untagged.mp4` and `small.mp4` stand on either side of that line. Tone mapping presses what lies
 * above 0.8 in linear light: white is expected at 245 instead of 255, while the skin's brightest
 * channel, at roughly three quarters, stays as it is.
 */
const films = [
  [hd, green],
  [make('untagged.mp4', [`${plain(green, '1280x720')},${to709}`]), green],
  // Many a phone writes the full range, and names the colours of old television.
  [make('full.mp4', [`${plain(green, '1280x720')},${toFull}`], `-color_range pc ${oldTags}`), green],
  [make('small.mp4', [plain(green, '320x180')], '-pix_fmt yuv420p'), green],
  [makeHlg('white.mp4', [255, 255, 255], '320x180'), [245, 245, 245]],
  [makeHlg('skin.mp4', skin, '180x320'), skin],
] as const;

/**
 * The name comes first because `%s` in the titles takes the first value.
 */
const cases = films.map(([film, colour]) => [basename(film), film, colour] as const);

test.each(cases)('pictures from %s have its colours', async (_, film, colour) => {
  const { thumbnail } = await call('extractVideoThumbnail', film);
  const poster = join(folder, 'poster.jpg');
  writeFileSync(poster, Buffer.from(thumbnail.split(',')[1], 'base64'));
  await expectColour(poster, colour);
  // The extraction names only the job, not the film, so the probe with the same `jobId` has to
  // come before it.
  await call('promptReverseProbe', { jobId: 'job', videoUrl: toAssetUrl(film) });
  const { frames } = await call('promptReverseExtractFrames', { jobId: 'job', timestampsMs: [500] });
  await expectColour(frames[0].path, colour);
  const output = { rootPath, filename: 'a.gif' };
  const gif = await call('transcodeVideo', {
    jobId: 'gif',
    format: 'gif',
    videoUrl: toAssetUrl(film),
    output,
  });
  await expectColour(gif.path, colour);
});

test.each(cases)('films from %s have its colours, whatever their size', async (name, film, colour) => {
  const videoUrl = toAssetUrl(film);
  const output = { rootPath, filename: 'a.mp4' };
  // Players guess by the height how colours are written that have no name.
  const height = name === 'small.mp4' ? 720 : 360;
  // The new height is on the other side of 720 from the film's own where that matters: 180 becomes
  // 720, and 720 becomes 360. A copy without names would then be guessed the wrong way. The square
  // shape does no harm to a plain colour.
  const request = { jobId: 'film', format: 'mp4-h264', videoUrl, width: height, height, output };
  await expectColour((await call('transcodeVideo', request)).path, colour);
  const cut = await call('trimVideo', { videoUrl, startTime: 0.2, endTime: 0.8, output });
  await expectColour(cut.path, colour);
  const frame = { nodeId: 'a', rootPath, trimStart: 0, trimEnd: 0, outputWidth: 1280, outputHeight: 720 };
  const place = { start: 0, end: 1, x: '0', y: '0', width: '100%', height: '100%', opacity: 1 };
  const overlays = [{ filePath: film, isImage: false, ...place }];
  // The film is tried as the base, as the base under itself, and laid over the green one. The
  // overlay fills the frame for the whole second, so its colour is the one expected each time.
  for (const parts of [{ videoPath: film }, { videoPath: film, overlays }, { videoPath: hd, overlays }])
    await expectColour((await call('composeKoubo', { ...frame, ...parts })).outputPath, colour);
});

// The picture with a palette is the case for which `stillFilm` starts with `format=gbrap`.
test.each([
  ['green.png', green, '-pix_fmt rgb24'],
  ['palette.png', green, '-pix_fmt pal8'],
  ['skin.jpg', skin, ''],
  ['skin.webp', skin, ''],
])('a film made of %s has its colours', async (name, colour, options) => {
  const imageData = readFileSync(make(name, [plain(colour, '1280x720')], `-frames:v 1 ${options}`));
  await expectColour((await call('imageToMp4', { imageData, duration: 1, rootPath })).outputPath, colour);
});

test('each clip keeps its colours when films of several kinds are joined', async () => {
  const { outputData } = await call('mergeVideos', { videoData: films.map(([path]) => readFileSync(path)) });
  const joined = join(folder, 'joined.mp4');
  writeFileSync(joined, outputData);
  // Each clip lasts a second, so the middle of the first is at 0.5 and that of the sixth at 5.5.
  for (const [place, [, colour]] of films.entries()) await expectColour(joined, colour, place + 0.5);
});
