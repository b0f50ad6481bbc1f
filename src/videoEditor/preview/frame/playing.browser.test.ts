import { audioClip, mediaAsset, seconds, track, videoClip } from '@tests/builders/cut';
import { countingFilm, FILM_SIZE, ffmpeg, frameNumber, readFrameNumbers } from '@tests/builders/films';
import { type GivenOpenCut, openCut } from '@tests/builders/openCut';
import { pixelsOf } from '@tests/builders/renderedFrames';
import { InputAudioTrack, VideoSampleSink } from 'mediabunny';
import { beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { videoFrameCache } from '../../media/video/videoFrameCache';
import { DEFAULT_FPS } from '../../model/defaults';
import { mediaTimeToSeconds } from '../../model/time';
import { CanvasRenderer } from '../../render/CanvasRenderer';
import { Compositor } from '../../render/compositor/Compositor';
import type { BackendKind } from '../../render/compositor/records';
import { useToasts } from '../../ui/toast';
import { forgivingFrames } from './forgivingFrames';
import { createRenderStep } from './renderStep';

const range = (from: number, to: number) =>
  Array.from({ length: Math.abs(to - from) + 1 }, (_, index) => from + index * Math.sign(to - from));

/** The preview's drawing loop, one turn at a time, under a wall clock that moves only when it is told to. */
function openPreview(kind: BackendKind, cut: GivenOpenCut) {
  const editor = openCut({ ...cut, settings: { canvasSize: FILM_SIZE } });
  const compositor = new Compositor({ kind });
  const renderer = new CanvasRenderer({ ...FILM_SIZE, fps: DEFAULT_FPS, compositor });
  const step = createRenderStep(editor);
  const displayFrames = new Map<number, FrameRequestCallback>();
  let [now, requests] = [0, 0];
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  // Nor do the speakers, which run on by themselves, move the playhead.
  vi.spyOn(editor.audio, 'getHeardSeconds').mockReturnValue(null);
  vi.spyOn(window, 'requestAnimationFrame').mockImplementation(callback => {
    displayFrames.set(++requests, callback);
    return requests;
  });
  vi.spyOn(window, 'cancelAnimationFrame').mockImplementation(id => void displayFrames.delete(id));
  onTestFinished(() => {
    editor.playback.pause();
    editor.audio.dispose();
    videoFrameCache.clearAll();
    compositor.dispose();
    vi.restoreAllMocks();
  });

  return {
    editor,
    draw: () => step(renderer),
    scrubTo: (frame: number) => editor.playback.seek({ time: seconds(frame / 30) }),
    passFrames(frames: number) {
      now += (frames * 1000) / 30;
      const due = [...displayFrames.values()];
      displayFrames.clear();
      for (const callback of due) callback(now);
    },
    /** The numbers at the top and at the bottom of the picture. */
    shown() {
      const pixels = pixelsOf(renderer.getOutputCanvas());
      return [0, FILM_SIZE.height - 2].map(row =>
        frameNumber(range(0, 7).map(stripe => pixels[(row * FILM_SIZE.width + stripe * 16 + 8) * 4] ?? 0)),
      );
    },
  };
}

/** One film: a split, a jump at three times the speed, a wipe into half speed, and for a second the film twice. */
const cut: GivenOpenCut = {
  main: track(
    'main',
    [
      videoClip('first', { length: 0.5, trimStart: seconds(1) }),
      videoClip('split off', { at: 0.5, length: 0.5, trimStart: seconds(1.5) }),
      videoClip('fast', {
        at: 1,
        length: 1,
        trimStart: seconds(4.5),
        trimEnd: seconds(1),
        retime: { rate: 3 },
      }),
      videoClip('slow', { at: 2, length: 1, trimStart: seconds(0.5), retime: { rate: 0.5 } }),
    ],
    {
      transitions: [
        { id: 't', type: 'wipe-down', leftElementId: 'fast', rightElementId: 'slow', duration: seconds(0.4) },
      ],
    },
  ),
  overlay: [
    track('lower half', [
      videoClip('twice', {
        at: 0.3,
        length: 1,
        trimStart: seconds(3),
        params: { 'transform.positionY': 36 },
      }),
    ]),
  ],
};

/** By frame, as ffmpeg reads them from the export. */
let exported: number[][];
let film: File;

beforeAll(async () => {
  film = await countingFilm('film.mp4', { seconds: 8.5, sound: 'sine' });
  cut.assets = [mediaAsset('film', { file: film, hasAudio: false })];
  const result = await openCut({ ...cut, settings: { canvasSize: FILM_SIZE } }).renderer.exportProject({
    options: { format: 'mp4', quality: 'very_high', includeAudio: false },
  });
  if (!result.success) throw new Error(result.error);
  const top = await readFrameNumbers(result.buffer, 'crop=128:2:0:0');
  const bottom = await readFrameNumbers(result.buffer, 'crop=128:2:0:70');
  exported = top.map((number, frame) => [number, bottom[frame] ?? 0]);
  expect([0, 29, 30, 57, 63, 89].map(frame => exported[frame])).toEqual([
    [30, 30],
    [59, 110],
    [135, 111],
    [13, 216],
    [16, 234],
    [29, 29],
  ]);
});

describe.each(['webgl2', '2d'] as const)(
  'composed in %s, the preview shows the frames of the export',
  kind => {
    test('while it plays, and no decoder starts only at its seam', async () => {
      const { editor, draw, passFrames, shown } = openPreview(kind, cut);
      const seeks = vi.spyOn(VideoSampleSink.prototype, 'samples');
      const soughtFrames = () => seeks.mock.calls.map(([time = 0]) => Math.round(time * 30));
      const neededAt = new Map([
        [9, 90],
        [30, 135],
        [54, 12],
        [60, 15],
      ]);
      editor.playback.play();
      for (const frame of range(0, 89)) {
        if (neededAt.has(frame)) await expect.poll(soughtFrames).toContain(neededAt.get(frame));
        await draw();
        expect(shown(), `frame ${frame}`).toEqual(exported[frame]);
        passFrames(1);
      }
      expect(editor.playback.getIsPlaying()).toBe(false);
      expect(soughtFrames().sort((a, b) => a - b)).toEqual([12, 15, 30, 90, 135, 225]);
    });

    test('when it drops frames, is paused while one is on its way, and is scrubbed', async () => {
      const { editor, draw, passFrames, scrubTo, shown } = openPreview(kind, cut);
      editor.playback.play();
      for (const frame of [7, 14, 21, 28, 35]) {
        passFrames(7);
        await draw();
        expect(shown(), `played to ${frame}`).toEqual(exported[frame]);
      }
      passFrames(20);
      const underWay = draw();
      passFrames(2);
      editor.playback.pause();
      await Promise.all([underWay, draw()]);
      await draw();
      expect(shown()).toEqual(exported[57]);

      for (const frame of [...range(68, 5), 88, 3, 61, 59, 31, 29, 30]) {
        scrubTo(frame);
        await draw();
        expect(shown(), `scrubbed to ${frame}`).toEqual(exported[frame]);
      }
      const hurried = [80, 40, 62, 12].map(frame => {
        scrubTo(frame);
        return draw();
      });
      await Promise.all(hurried);
      await draw();
      expect(shown()).toEqual(exported[12]);
    });
  },
);

test('going over many films keeps few decoders, then only the shown one, and every frame is closed', async () => {
  const ids = range(0, 7).map(String);
  const { draw, passFrames, scrubTo } = openPreview('2d', {
    assets: ids.map(id => mediaAsset(id, { file: film, hasAudio: false })),
    main: ids.map((id, at) => videoClip(id, { mediaId: id, at, length: 1 })),
  });
  const timers = vi.spyOn(window, 'setTimeout');
  // Every frame that reaches the page is asked for its format.
  const seen = vi.spyOn(VideoFrame.prototype, 'format', 'get');
  for (const frame of range(0, 7).flatMap(at => [at * 30 + 20, at * 30 + 19])) {
    passFrames(1);
    scrubTo(frame);
    await draw();
  }
  expect(videoFrameCache.getStats().totalSinks).toBe(4);
  const [afterRest] = timers.mock.calls.findLast(([, delay]) => delay === 8000) ?? [];
  (afterRest as () => void)();
  expect(videoFrameCache.getStats().totalSinks).toBe(1);

  videoFrameCache.clearAll();
  const openFrames = () => (seen.mock.contexts as VideoFrame[]).filter(frame => frame.codedWidth > 0).length;
  expect(seen.mock.contexts.length).toBeGreaterThan(100);
  await expect.poll(openFrames).toBe(0);
});

test('the picture waits for sound that is running low, but not for ever', async () => {
  const { editor, draw, passFrames, shown } = openPreview('2d', {
    assets: [mediaAsset('film', { file: film, hasAudio: true })],
    main: [videoClip('a')],
  });
  await draw();
  vi.spyOn(InputAudioTrack.prototype, 'canDecode').mockReturnValue(new Promise(() => {}));
  await userEvent.click(document.documentElement);
  editor.playback.play();
  await expect.poll(() => editor.audio.isRunningLow()).toBe(true);
  for (const frame of [0, 8, 8]) {
    passFrames(4);
    await draw();
    expect(shown()).toEqual([frame, frame]);
  }
});

test('what is put out is the sound under the playhead, after a slow start, across a cut and after a seek', async () => {
  // Its level tells its time: a thousandth for each second.
  const file = await ffmpeg("-f lavfi -i aevalsrc='t/1000':s=1000:d=400 -c:a pcm_f32le", 'ramp.wav');
  const editor = openCut({
    assets: [mediaAsset('sound', { type: 'audio', file })],
    audio: [
      track('music', [
        audioClip('short', { length: 1.5, trimStart: seconds(10) }),
        audioClip('fast', { at: 1.5, length: 150, trimStart: seconds(50), retime: { rate: 2 } }),
      ]),
    ],
  });
  onTestFinished(() => {
    editor.playback.pause();
    editor.audio.dispose();
    vi.restoreAllMocks();
  });
  // The wall clock is tied to the speakers', which a busy machine holds up. Waking them takes 0.4 s.
  const { resume } = AudioContext.prototype;
  let speakers: AudioContext | undefined;
  let waited = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => ((speakers?.currentTime ?? 0) + waited) * 1000);
  vi.spyOn(AudioContext.prototype, 'resume').mockImplementation(async function (this: AudioContext) {
    speakers = this;
    await resume.call(this);
    waited += 0.4;
  });
  const connect = vi.spyOn(AudioNode.prototype, 'connect');
  const offset = () => {
    const heard = editor.audio.getOutputLevels()[0] * 1000;
    // What is put out now is heard a little later.
    const latency = speakers?.outputLatency ?? 0;
    const time = mediaTimeToSeconds({ time: editor.playback.getClockTime() }) + latency;
    return Math.abs(time < 1.5 ? heard - 10 - time : (heard - 50) / 2 + 1.5 - time);
  };
  // A page makes no sound before it was touched.
  await userEvent.click(document.documentElement);

  editor.playback.play();
  await expect.poll(() => editor.playback.getClockTime() > seconds(1.6) && offset() < 1 / 60).toBe(true);
  expect(connect.mock.calls.flat()).toContain(speakers?.destination);
  editor.playback.seek({ time: seconds(60) });
  await expect.poll(offset).toBeLessThan(1 / 60);
  await expect.poll(() => editor.audio.isRunningLow()).toBe(false);
});

test('the playhead stays with the sound when the speakers keep another time than the page', async () => {
  const file = await ffmpeg("-f lavfi -i aevalsrc='t/1000':s=1000:d=30 -c:a pcm_f32le", 'ramp.wav');
  const editor = openCut({
    assets: [mediaAsset('sound', { type: 'audio', file })],
    audio: [track('music', [audioClip('a', { length: 30 })])],
  });
  onTestFinished(() => {
    editor.playback.pause();
    editor.audio.dispose();
    vi.restoreAllMocks();
  });
  // Eight seconds of this are as much as minutes of a real sound card.
  const resumed = vi.spyOn(AudioContext.prototype, 'resume');
  const now = performance.now.bind(performance);
  vi.spyOn(performance, 'now').mockImplementation(() => now() * 1.02);
  await userEvent.click(document.documentElement);
  editor.playback.play();
  await expect.poll(() => editor.audio.getOutputLevels()[0] * 1000, { timeout: 20_000 }).toBeGreaterThan(8);
  const leads = Array.from({ length: 9 }, () => 0);
  for (const index of leads.keys()) {
    await new Promise(requestAnimationFrame);
    const heard = editor.audio.getOutputLevels()[0] * 1000;
    const [speakers] = resumed.mock.contexts as AudioContext[];
    const seen = mediaTimeToSeconds({ time: editor.playback.getClockTime() });
    leads[index] = seen + (speakers?.outputLatency ?? 0) - heard;
  }
  const [median = 1] = leads.sort((a, b) => a - b).slice(4);
  expect(Math.abs(median)).toBeLessThan(1 / 60);
}, 30_000);

test('a good film that is asked for another frame while it opens is not called damaged', async () => {
  onTestFinished(() => videoFrameCache.clearAll());
  const getAssets = () => [mediaAsset('film', { file: film })];
  const frames = forgivingFrames(videoFrameCache, { getAssets });
  const asked = [0, 1, 2].map(time => frames.getFrameAt({ mediaId: 'film', file: film, time }));
  expect((await Promise.all(asked)).at(-1)).toMatchObject({ timestamp: 2 });
  expect(useToasts.getState().toasts).toEqual([]);
});
