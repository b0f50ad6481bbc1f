/*
 * Checks that exported pictures look the same whichever way they are made. A cut is either put
 * together from decoded frames or painted on a canvas, and the tests compare the bytes of both
 * with a tolerance of 2. Further tests cover a frame composed with WebGL, the number of decoders
 * that a cut opens, and the copying of turned NV12 frames. The cuts are built by small helpers
 * around one generated film.
 */
import {
  channel,
  type GivenTracks,
  mediaAsset,
  sceneTracks,
  seconds,
  textClip,
  track,
  videoClip,
} from '@tests/builders/cut';
import { FILM_SIZE, ffmpeg } from '@tests/builders/films';
import { VideoSample } from 'mediabunny';
import { expect, onTestFinished, test, vi } from 'vitest';
import { FrameDecoder } from '../../../media/video/FrameDecoder';
import { DEFAULT_FPS } from '../../../model/defaults';
import { Compositor } from '../../../render/compositor/Compositor';
import { openExportPictures } from './exportPictures';
import { takeApart } from './layers';
import { type Cut, openPainter } from './painter';
import { copySample } from './samples';
import { createYuvPicture } from './yuv';

/** Colours that change across the picture and with time, and that all exist in RGB. */
const ramps = "geq=lum='90+X/2+N/4':cb='108+Y/2':cr='150-X/4-N/3'";
/**
 * Made once, while the module loads, and shared by all cuts. It has 90 frames in three seconds; a
 * picture from a wrong second is off by about 7 levels of brightness (30 / 4), well over the
 * tolerance.
 */
const file = await ffmpeg(
  `-f lavfi -i color=s=128x72:r=30:d=3,format=yuv420p,${ramps} -colorspace bt709`,
  'ramps.mp4',
);

const cutOf = (tracks: GivenTracks): Cut => ({
  settings: { canvasSize: FILM_SIZE, fps: DEFAULT_FPS, background: { type: 'color', color: '#000000' } },
  tracks: sceneTracks(tracks),
  mediaAssets: [mediaAsset('film', { file })],
  duration: seconds(2),
});

const one = (given: Parameters<typeof videoClip>[1] = {}) => ({ main: [videoClip('a', given)] });
/**
 * Each argument becomes a track of its own, named T0, T1 and so on.
 */
const under = (...elements: Parameters<typeof track>[1][]) =>
  elements.map((list, index) => track(`T${index}`, list));
/**
 * Clip a shows the film's first second and b its third, so the film jumps at the join and a mix-up
 * of the two sides shows. Both have two seconds of unused film next to the join. The transition
 * finds its clips by the ids a and b.
 */
const joined = (type: string, params = {}) =>
  track(
    'main',
    [
      videoClip('a', { length: 1, trimEnd: seconds(2) }),
      videoClip('b', { at: 1, length: 1, trimStart: seconds(2), params }),
    ],
    {
      transitions: [{ id: 't', type, leftElementId: 'a', rightElementId: 'b', duration: seconds(0.6) }],
    },
  );
/**
 * The params are merged one by one after the other settings are spread; otherwise a test that sets
 * only a blend mode would lose the colours and the half transparent background.
 */
const caption = (given: Parameters<typeof textClip>[1] = {}) =>
  textClip('字幕', {
    ...given,
    params: {
      color: '#ffcc00',
      'background.enabled': true,
      'background.color': '#2040c080',
      ...given.params,
    },
  });
const inset = videoClip('inset', {
  trimStart: seconds(1),
  params: { 'transform.scaleX': 0.4, 'transform.scaleY': 0.4, 'transform.rotate': 20 },
});

/**
 * Takes the sample over: it is closed even if the copy fails, so the caller can't use it
 * afterwards.
 */
async function bytesOf(sample: VideoSample): Promise<Uint8Array> {
  const bytes = new Uint8Array(sample.allocationSize());
  await sample.copyTo(bytes).finally(() => sample.close());
  return bytes;
}

/**
 * The largest difference of any single byte, not an average, so one wrong spot is enough to fail.
 * A byte that b lacks counts as 0.
 */
const distance = (a: Uint8Array, b: Uint8Array) =>
  Math.max(...a.map((value, at) => Math.abs(value - (b[at] ?? 0))));

test.each<[string, 'decoded' | 'painted', GivenTracks]>([
  ['a film', 'decoded', one()],
  [
    'captions in turn',
    'decoded',
    { ...one(), overlay: under([caption({ length: 0.9 }), textClip('下', { at: 0.9 })]) },
  ],
  [
    'a fading caption',
    'decoded',
    { ...one(), overlay: under([caption({ animations: { opacity: channel([0, 1], [2, 0]) } })]) },
  ],
  ['a dissolve under a caption', 'decoded', { main: joined('dissolve'), overlay: under([caption()]) }],
  ['a dip', 'decoded', { main: joined('dip-white') }],
  ['a wipe', 'decoded', { main: joined('wipe-left') }],
  [
    'a dissolve into a smaller picture over a film',
    'decoded',
    {
      main: [videoClip('below', { trimStart: seconds(0.5) })],
      overlay: [{ ...joined('dissolve', { 'transform.scaleX': 0.5, 'transform.scaleY': 0.9 }), id: 'above' }],
    },
  ],
  ['an inset', 'decoded', { ...one(), overlay: under([caption()], [inset]) }],
  [
    'a caption that blends',
    'painted',
    { ...one(), overlay: under([caption({ params: { blendMode: 'screen' } })]) },
  ],
  ['a faint film', 'painted', one({ params: { opacity: 0.9 } })],
  ['a mirrored film', 'painted', one({ params: { 'transform.scaleX': -1 } })],
  ['an enlarged film', 'painted', one({ params: { 'transform.scaleX': 2 } })],
  ['a graded film', 'painted', one({ params: { 'color.saturation': 0.5 } })],
  ['a cropped film', 'painted', one({ crop: { x: 0, y: 0, width: 0.5, height: 0.5 } })],
  ['a gap', 'painted', one({ at: 1.1 })],
])('%s goes %s, and looks as if it were painted', async (_, road, tracks) => {
  const cut = cutOf(tracks);
  // The reference only turns painted canvases into samples. Being separate, it leaves the state of
  // the pictures under test alone.
  const [painter, pictures, reference] = [
    openPainter(cut),
    openExportPictures(cut, FILM_SIZE),
    openExportPictures(cut, FILM_SIZE),
  ];
  // Registered before the first expectation, so a failing case closes everything too.
  onTestFinished(() => {
    for (const opened of [painter, pictures, reference]) opened.close();
  });
  // takeApart answers nothing usable for a scene that has to be painted. Without this check a case
  // could pass by the other road, since the pictures would match all the same.
  expect(takeApart(await painter.sceneAt(seconds(0.8)), FILM_SIZE) ? 'decoded' : 'painted').toBe(road);
  // The times matter to the table: at 0.9 one caption gives way to the next, and the film after
  // the gap starts at 1.1, so two times fall before it and two after.
  for (const time of [0.8, 0.9, 1.2, 1.5].map(seconds)) {
    const painted = await reference.ofCanvas(await painter.paint(await painter.sceneAt(time)));
    expect(distance(await bytesOf(await pictures.at(time)), await bytesOf(painted))).toBeLessThanOrEqual(2);
  }
});

// WebGL counts rows from the bottom. A picture read upside down would fail here, because the
// film's cb rises from top to bottom.
test('a frame that a GPU composed is read upright and in the same colours', async () => {
  const cut = cutOf({ ...one(), overlay: under([caption()]) });
  const [painter, pictures] = [openPainter(cut), openExportPictures(cut, FILM_SIZE)];
  const compositor = new Compositor({ kind: 'webgl2' });
  const scene = await painter.sceneAt(0);
  // This puts the film onto its canvas.
  await painter.paint(scene);
  compositor.ensureInitialized(FILM_SIZE);
  // Has to follow the painting above, or the film's texture would be taken from a canvas that
  // doesn't hold the frame yet.
  compositor.syncTextures(scene.textures);
  compositor.render(scene.frame);
  const composed = await bytesOf(await pictures.ofCanvas(compositor.getCanvas()));
  expect(distance(composed, await bytesOf(await pictures.at(0)))).toBeLessThanOrEqual(2);
  compositor.dispose();
  for (const opened of [painter, pictures]) opened.close();
});

// The number is how often a decoder may be opened. Across the split, b goes on at second 1, just
// where a ended, so one decoder serves both. A dissolve shows two moments of the film at once and
// needs two.
test.each<[string, GivenTracks, number]>([
  [
    'a split',
    { main: [videoClip('a', { length: 1 }), videoClip('b', { at: 1, length: 1, trimStart: seconds(1) })] },
    1,
  ],
  ['a dissolve', { main: joined('dissolve') }, 2],
])('a film runs on through %s', async (_, tracks, decoders) => {
  // The spy only counts; the real open still runs, so frames are decoded as usual.
  const open = vi.spyOn(FrameDecoder, 'open');
  onTestFinished(() => open.mockRestore());
  const pictures = openExportPictures(cutOf(tracks), FILM_SIZE);
  // Sixty frames at 30 a second cover the whole cut. Each picture belongs to the caller and is
  // closed at once.
  for (let frame = 0; frame < 60; frame++) (await pictures.at(seconds(frame / 30))).close();
  pictures.close();
  expect(open).toHaveBeenCalledTimes(decoders);
});

// The expected bytes are eight of brightness, then two of U, then two of V. Turned by 90°, the
// rows 1 2 3 4 and 5 6 7 8 become 5 1, 6 2, 7 3 and 8 4.
test.each([
  [0, [1, 2, 3, 4, 5, 6, 7, 8, 10, 11, 20, 21]],
  [90, [5, 1, 6, 2, 7, 3, 8, 4, 10, 11, 20, 21]],
  [180, [8, 7, 6, 5, 4, 3, 2, 1, 11, 10, 21, 20]],
  [270, [4, 8, 3, 7, 2, 6, 1, 5, 11, 10, 21, 20]],
] as const)('a hardware decoder’s frame, turned by %i°, is copied upright', async (rotation, bytes) => {
  const init = { format: 'NV12', codedWidth: 4, codedHeight: 2, timestamp: 0 } as const;
  // NV12 keeps U and V in pairs, so 10, 20, 11, 21 has to come out as 10, 11 and 20, 21.
  const frame = new VideoFrame(Uint8Array.of(1, 2, 3, 4, 5, 6, 7, 8, 10, 20, 11, 21), init);
  const sample = new VideoSample(frame, { rotation });
  // The display size already has the turn in it: at 90° and 270° the picture is 2 wide and 4 high.
  const picture = createYuvPicture({ width: sample.displayWidth, height: sample.displayHeight });
  await copySample(sample, picture).finally(() => sample.close());
  expect([...picture.bytes]).toEqual(bytes);
});
