/*
 * Composes small generated films through the opened host and examines the files that come out, by
 * their format, length and pixels. The helpers for trimming, placing, framing and subtitles are
 * also called directly, where exact numbers are easier to check than a film. All tests share one
 * host, which is closed after the last of them.
 */
import { execFileSync } from 'node:child_process';
import { readdirSync, writeFileSync } from 'node:fs';
import { openMediaHost, readColour } from '@tests/builders/hostMedia';
import { afterAll, afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { toAssetUrl } from '@/common/assetUrl';
import type { KouboComposeRequest } from '@/common/bridge/kouboApi';
import { buildAssSubtitles, wrapSubtitle } from './assSubtitles';
import { buildComposeGraph, resolveOverlayGeometry, resolveTrimWindow } from './compose';

const { call, close, jobs, make, probe, rootPath } = openMediaHost();
afterAll(close);
// Whatever a test did, also when it cancelled a job, no work folder may be left behind.
afterEach(() => expect(readdirSync(jobs)).toEqual([]));

/**
 * The node's name holds path characters on purpose: the slashes and dots of `a/../b` come out as
 * four underscores in the output's name.
 */
const plain = {
  nodeId: 'a/../b',
  rootPath,
  trimStart: 0,
  trimEnd: 0,
  subtitles: [],
  subtitleStyleId: 'standard',
  overlays: [],
  outputWidth: 180,
  outputHeight: 320,
};

test('a film is cut to its voice, with pictures and subtitles in their places', async () => {
  const videoPath = toAssetUrl(make('me.mp4', ['color=blue:s=180x320:r=25:d=4', 'sine=d=4']));
  const picture = make('logo.png', ['color=red:s=40x40:d=0.04'], '-frames:v 1');
  const request: KouboComposeRequest = {
    ...plain,
    videoPath,
    trimStart: 1,
    audioSec: 3.5,
    subtitles: [{ start: 1.2, end: 3, text: '第一行\nDialogue: 0,{\\b1}\\N' }],
    overlays: [
      {
        filePath: picture,
        isImage: true,
        start: 0,
        end: 2,
        x: '10%',
        y: '8',
        width: '50%',
        height: 'auto',
        opacity: 1,
      },
    ],
  };
  const { success, outputPath, error } = await call('composeKoubo', request);
  expect(error).toBeUndefined();
  expect(success).toBe(true);
  expect(outputPath).toMatch(/videos.koubo_a____b_\d{13}\.mp4$/);
  // The voice ends at 3.5 seconds and the first second is cut off: 3.5 - 1 = 2.5, although the
  // film lasts 4.
  expect(probe(outputPath)).toBe('h264 180x320+aac 2.5s');
  // Not awaited yet, so that the cancellation meets a job under way. It is found by its node's
  // name.
  const stopped = call('composeKoubo', { ...request, nodeId: 'b' });
  await call('cancelKouboCompose', 'b');
  expect(await stopped).toMatchObject({ success: false, cancelled: true });
  // Cut at its end alone, it keeps its sound as it is.
  const whole = await call('composeKoubo', { ...plain, videoPath, trimEnd: 1 });
  // Without `audioSec` the film's own length counts: 4 - 1 = 3 seconds.
  expect(probe(whole.outputPath)).toBe('h264 180x320+aac 3s');
});

test('subtitles are Chinese characters also where the system has no font for them', async () => {
  // `make` serves for its path here: the next line replaces the content with a configuration that
  // names no fonts.
  vi.stubEnv('FONTCONFIG_FILE', make('fonts.conf', ['color=black:s=8x8:d=0.04'], '-frames:v 1 -f rawvideo'));
  writeFileSync(process.env.FONTCONFIG_FILE ?? '', '<fontconfig/>');
  onTestFinished(() => void vi.unstubAllEnvs());
  const videoPath = toAssetUrl(make('black.mp4', ['color=black:s=180x320:r=25:d=1']));
  async function pictureOf(text: string) {
    const subtitles = [{ start: 0, end: 1, text }];
    const { outputPath } = await call('composeKoubo', { ...plain, videoPath, subtitles });
    // The hash is of the decoded first picture, so differences in the container don't count.
    return execFileSync('ffmpeg', ['-v', 'error', '-i', outputPath, '-frames:v', '1', '-f', 'md5', '-'], {
      encoding: 'utf8',
    });
  }
  // Boxes would be the same for both.
  expect(await pictureOf('国')).not.toBe(await pictureOf('一'));
});

test.each([
  // A smaller JPEG is recognised by its bytes alone, whatever its name says.
  ['photo.jpg', '-q:v 1'],
  ['logo.png', ''],
])('a picture in the picture changes no colour of the film, and has its own: %s', async (name, options) => {
  const tags = '-colorspace bt709 -color_primaries bt709 -color_trc bt709';
  // 0x00c040 is 0, 192, 64, the colour expected below outside the picture. Film and tags both name
  // bt709, so a conversion with another matrix would show as a shifted green.
  const green = 'color=0x00c040:s=180x320:r=25:d=1,scale=out_color_matrix=bt709,format=yuv420p';
  const filePath = make(name, ['color=red:s=2400x2400:d=0.04'], `-frames:v 1 ${options}`);
  // Half of 180x320 is 90x160: the point 40, 80 lies inside the picture, and 140, 300 outside.
  const place = { x: '0', y: '0', width: '50%', height: '50%', opacity: 1 };
  const { outputPath } = await call('composeKoubo', {
    ...plain,
    videoPath: toAssetUrl(make('green.mp4', [green], tags)),
    overlays: [{ filePath, isImage: true, start: 0, end: 1, ...place }],
  });
  for (const [x, y, colour] of [
    [40, 80, [255, 0, 0]],
    [140, 300, [0, 192, 64]],
  ] as const) {
    const shown = readColour(outputPath, x, y);
    // Lossy encoding moves colours a little, so the largest difference of a channel may be up to
    // 9. A channel that is missing counts as 999 and fails.
    expect(
      Math.max(...colour.map((part, at) => Math.abs(part - (shown[at] ?? 999)))),
      String(shown),
    ).toBeLessThan(10);
  }
});

// `trimEnd` counts back from the end of the voice, not of the film: 8 - 2 = 6, where the film's 10
// seconds would give 8. Undefined means that no cut is needed.
test.each([
  ['nothing is cut', { trimStart: 0, trimEnd: 0 }, 10, undefined],
  ['the film ends with its voice', { trimStart: 0, trimEnd: 0, audioSec: 8 }, 10, { start: 0, end: 8 }],
  [
    'both ends are cut off the spoken part',
    { trimStart: 1, trimEnd: 2, audioSec: 8 },
    10,
    { start: 1, end: 6 },
  ],
])('%s', (_name, request, seconds, window) => {
  expect(resolveTrimWindow(request, seconds)).toEqual(window);
});

test('places are numbers, or they would become part of the command', () => {
  const frame = { outputWidth: 1080, outputHeight: 1920 };
  // Percentages are taken of the frame and rounded: 8% of 1920 is 153.6, so 154, and 32% of 1080
  // is 345.6, so 346. For ffmpeg's `scale`, -2 keeps the proportions and makes the height even.
  expect(resolveOverlayGeometry({ x: '60%', y: '8%', width: '32%', height: 'auto' }, frame, 0)).toEqual({
    x: 648,
    y: 154,
    width: 346,
    height: -2,
  });
  // Inside a graph this width would end its filter and open another file. The error names the
  // overlay by the index passed in.
  const hostile = { x: '0', y: '0', width: "10[a];movie='/etc/passwd'", height: 'auto' };
  expect(() => resolveOverlayGeometry(hostile, frame, 2)).toThrow('overlays[2].width');
});

test('a film of nearly the same shape fills the frame, any other gets bars', () => {
  const request = { ...plain, videoPath: 'x', outputWidth: 1080, outputHeight: 1920 };
  const film = { fps: 25, hasSound: true, durationSec: 5, matrix: 'bt709' } as const;
  // 1900 rows against 1920 differ by about one percent, so little is lost by cropping. A film
  // lying on its side would lose most of its picture.
  expect(buildComposeGraph(request, { ...film, width: 1080, height: 1900 }).graph).toContain('crop=');
  expect(buildComposeGraph(request, { ...film, width: 1920, height: 1080 }).graph).toContain('pad=');
});

test('a subtitle is one line of the file, wrapped without a mark in front', () => {
  const ass = buildAssSubtitles({
    ...plain,
    subtitles: [{ start: 61.5, end: 62, text: 'a{b}\\N\nDialogue: x' }],
    subtitleColor: '#102030',
  });
  expect(ass.match(/^Dialogue:/gm)).toHaveLength(1);
  // The line break becomes a space, so no second event begins. The invisible U+2060 parts the
  // backslash from the N, which together would be a line break.
  expect(ass).toContain('0:01:01.50,0:01:02.00,Default,,0,0,0,,a\\{b}\\\u2060N Dialogue: x');
  // The format wants blue first: 10 20 30 turns into 30 20 10.
  expect(ass).toContain('&H00302010');
  // Its fonts have no colours: an emoji would be a crossed box.
  const subtitles = ['海边🌊的风！✨', '👨‍👩‍👧', '©®™ 2️⃣ ❤️'].map(text => ({ start: 0, end: 1, text }));
  const drawn = buildAssSubtitles({ ...plain, subtitles }).match(/(?<=^Dialogue:.*,0,0,0,,).*$/gm);
  // Three subtitles give two lines, since the family is nothing but emoji and its event is
  // dropped. The keycap loses its frame and keeps the 2.
  expect(drawn).toEqual(['海边的风！', '©®™ 2']);
  // Six characters fill the line. The comma would make it seven wide, but joins it anyway, as it
  // may not begin the next.
  expect(wrapSubtitle('一二三四五六，七八九', 6)).toEqual(['一二三四五六，', '七八九']);
  // Photoshop is 9 × 0.56 = 5.04 wide. With 用 and the space before it that makes 6.6, over the
  // limit of 6, so it moves down whole.
  expect(wrapSubtitle('用 Photoshop 修图', 6)).toEqual(['用', 'Photoshop', '修图']);
});
