import { audioClip, imageClip, mediaAsset, seconds, textClip, track, videoClip } from '@tests/builders/cut';
import {
  countingFilm,
  FILM_SIZE,
  ffmpeg,
  frameNumber,
  onsets,
  readFrameNumbers,
  readSound,
} from '@tests/builders/films';
import { type GivenOpenCut, openCut } from '@tests/builders/openCut';
import { canEncodeVideo } from 'mediabunny';
import { expect, test, vi } from 'vitest';
import type { ExportOptions, ExportResult } from '../../model/exports';
import { useToasts } from '../../ui/toast';
import { EXPORTS_DIRECTORY, sweepExportFiles } from './exportFile';

/** A beep sets in with every 30th frame but the first. */
const BEEPS = "aevalsrc='0.6*sin(2*PI*440*t)*gte(t,1)*lt(mod(t,1),0.2)':s=44100";
const beepingFilm = countingFilm('film.mp4', { seconds: 8, sound: BEEPS, options: '-colorspace bt709' });

type Given = GivenOpenCut & { film?: File };

async function open({ film, settings, assets = [], ...cut }: Given) {
  const asset = mediaAsset('film', { file: film ?? (await beepingFilm), ...FILM_SIZE, hasAudio: undefined });
  return openCut({ ...cut, assets: [asset, ...assets], settings: { canvasSize: FILM_SIZE, ...settings } });
}

const MP4: ExportOptions = { format: 'mp4', quality: 'very_high', includeAudio: true };

async function run(cut: Given, options: Partial<ExportOptions> = {}): Promise<ExportResult> {
  return (await open(cut)).renderer.exportProject({ options: { ...MP4, ...options } });
}

async function exported(cut: Given, options: Partial<ExportOptions> = {}): Promise<Blob> {
  const result = await run(cut, options);
  if (!result.success) throw new Error(result.error);
  return result.buffer;
}

const count = (from: number, length: number, step = 1) =>
  Array.from({ length }, (_, index) => from + index * step);
const near = (times: number[], within: number) =>
  times.map(time => expect.toSatisfy((found: number) => Math.abs(found - time) <= within));

/** The lines of ffmpeg's own account of the streams: "#codec_id 0: h264", "#dimensions 0: 128x72". */
const describeStreams = async (file: Blob) =>
  (await ffmpeg('-i input -c copy -f framecrc', 'streams', file)).text();

async function colours(file: Blob, columns: number, frame = 0): Promise<number[]> {
  const line = `-i input -frames:v 1 -vf trim=start_frame=${frame},format=rgb24,scale=${columns}:1:flags=neighbor -f rawvideo`;
  return [...new Uint8Array(await (await ffmpeg(line, 'colours', file)).arrayBuffer())];
}

test('a picture that is removed from the media while it is exported stays in the film', async () => {
  const red = await ffmpeg('-f lavfi -i color=red:s=128x72 -frames:v 1', 'red.png');
  const picture = mediaAsset('picture', { type: 'image', file: red, ...FILM_SIZE });
  const editor = await open({
    main: [videoClip('a', { length: 1 }), imageClip('b', { at: 1, length: 1 })],
    assets: [picture],
  });
  const result = await editor.renderer.exportProject({
    options: MP4,
    onProgress: () => void editor.media.dropAsset({ id: 'picture' }),
  });
  expect(result).toMatchObject({ success: true });
});

async function storedFiles(): Promise<string[]> {
  const root = await navigator.storage.getDirectory();
  const names = [];
  for await (const name of (await root.getDirectoryHandle(EXPORTS_DIRECTORY, { create: true })).keys())
    names.push(name);
  return names;
}

/** Cut, at three times the speed, a jump back, and a tail shorter than a frame. */
const cutFilm = [
  videoClip('cut', { length: 1, trimStart: seconds(0.5) }),
  videoClip('fast', { at: 1, length: 1, trimStart: seconds(4.5), retime: { rate: 3 } }),
  videoClip('back', { at: 2, length: 1.02, trimStart: seconds(2.3) }),
];
const cutBeeps = [0.5, 1 + 0.5 / 3, 1.5, 1 + 2.5 / 3, 2.7];

/** A text that blends sends its frames through painting, even if it shows nothing. */
const painting = (at: number, length: number) => [
  track('titles', [textClip(' ', { at, length, params: { blendMode: 'multiply' } })]),
];
const ROADS = { plain: [], painted: painting(0, 1), mixed: painting(0.7, 1.5) };

test.each([
  ['mp4', 'plain', 'h264', 'aac'],
  ['mp4', 'mixed', 'h264', 'aac'],
  ['webm', 'mixed', 'vp9', 'opus'],
] as const)(
  '%s of a %s cut has the right frames, and its sound is in step',
  async (format, road, ...codecs) => {
    const file = await exported({ main: cutFilm, overlay: ROADS[road] }, { format });
    expect(file.type).toBe(`video/${format}`);
    const streams = await describeStreams(file);
    for (const [index, codec] of codecs.entries()) expect(streams).toContain(`#codec_id ${index}: ${codec}`);
    expect(await readFrameNumbers(file)).toEqual([...count(15, 30), ...count(135, 30, 3), ...count(69, 31)]);
    const sound = await readSound(file);
    expect(onsets(sound)).toEqual(near(cutBeeps, 0.015));
    expect([sound.length / 48_000]).toEqual(near([3.02], 0.04));
  },
);

test('the last picture stays until a sound ends that is a little longer', async () => {
  const speech = audioClip('speech', { mediaId: 'film', sourceType: 'upload', length: 0.9 });
  const file = await exported({
    main: [videoClip('a', { length: 0.5 })],
    audio: [track('speeches', [speech])],
  });
  expect(await readFrameNumbers(file)).toEqual([...count(0, 15), ...Array(12).fill(14)]);
});

test('each clip begins with a key frame, and a long one has more of them to seek to', async () => {
  const main = [
    videoClip('short', { length: 1, trimStart: seconds(0.5) }),
    videoClip('long', { at: 1, length: 4, trimStart: seconds(3) }),
  ];
  const line =
    '-skip_frame nokey -i input -fps_mode passthrough -vf format=gray,scale=8:1:flags=area -f rawvideo';
  const bytes = new Uint8Array(await (await ffmpeg(line, 'frames', await exported({ main }))).arrayBuffer());
  const keyFrames = count(0, bytes.length / 8, 8).map(at => frameNumber(bytes.subarray(at, at + 8)));
  expect(keyFrames).toEqual(expect.arrayContaining([15, 90, 120, 180]));
});

test('nothing of a film is left over the one that it dissolves into', async () => {
  const size = { width: 640, height: 360 };
  const shades = async (id: string, from: string, to: string) => {
    const line = `-f lavfi -i gradients=s=640x360:c0=${from}:c1=${to}:x0=0:y0=0:x1=640:y1=360 -frames:v 1`;
    return mediaAsset(id, { type: 'image', file: await ffmpeg(line, `${id}.png`), ...size });
  };
  const assets = [
    await shades('brown', '0x8a4a28', '0xaacc5a'),
    await shades('blue', '0x268a80', '0x6a60d8'),
  ];
  const clips = [
    imageClip('a', { mediaId: 'brown', length: 1 }),
    imageClip('b', { mediaId: 'blue', at: 1, length: 2 }),
  ];
  const dissolve = {
    id: 't',
    type: 'dissolve',
    duration: seconds(0.5),
    leftElementId: 'a',
    rightElementId: 'b',
  };
  const main = track('main', clips, { transitions: [dissolve] });
  const cut = { main, assets, settings: { canvasSize: size } };
  const file = await exported(cut, { quality: 'high' });
  const line = "-i input -vf select='eq(n,38)+eq(n,85)',format=rgb24 -fps_mode passthrough -f rawvideo";
  const bytes = new Uint8Array(await (await ffmpeg(line, 'frames', file)).arrayBuffer());
  const half = bytes.length / 2;
  const farthest = bytes
    .subarray(0, half)
    .reduce((most, value, at) => Math.max(most, Math.abs(value - (bytes[half + at] ?? 0))), 0);
  expect(farthest).toBeLessThan(12);
});

test('a film with transparency shows what lies below it', async () => {
  const clear = await ffmpeg(
    '-f lavfi -i color=red@0:s=128x72:r=30:d=1,format=yuva420p -c:v libvpx-vp9 -auto-alt-ref 0',
    'clear.webm',
  );
  const white = await ffmpeg('-f lavfi -i color=white:s=128x72 -frames:v 1', 'white.png');
  const assets = [
    mediaAsset('clear', { file: clear, ...FILM_SIZE }),
    mediaAsset('picture', { type: 'image', file: white, ...FILM_SIZE }),
  ];
  const overlay = [track('above', [videoClip('a', { mediaId: 'clear', length: 1 })])];
  const file = await exported({ main: [imageClip('b', { length: 1 })], overlay, assets });
  expect(Math.min(...(await colours(file, 1, 10)))).toBeGreaterThan(240);
});

test('mp3 holds the sound alone, also of a clip that keeps its pitch', async () => {
  const kept = videoClip('kept', {
    at: 3.1,
    length: 0.6,
    trimStart: seconds(0.4),
    retime: { rate: 2, maintainPitch: true },
  });
  const file = await exported(
    { main: [...cutFilm, kept] },
    { format: 'mp3', coverImage: new Blob(['ignored']) },
  );
  expect(await describeStreams(file)).toContain('#codec_id 0: mp3');
  const sound = await readSound(file);
  expect(onsets(sound)).toEqual(near([...cutBeeps, 3.4], 0.05));
  expect([sound.length / 48_000]).toEqual(near([3.7], 0.08));
});

test('one film shown twice has its own frames in both places', async () => {
  const params = { 'transform.scaleY': 0.5, 'transform.positionY': 18 };
  const lower = videoClip('lower', { length: 1, trimStart: seconds(5), params });
  const file = await exported({
    main: [videoClip('upper', { length: 1 })],
    overlay: [track('over', [lower])],
  });
  expect(await readFrameNumbers(file, 'crop=128:24:0:0')).toEqual(count(0, 30));
  expect(await readFrameNumbers(file, 'crop=128:24:0:48')).toEqual(count(150, 30));
});

const unevenFilm = () =>
  countingFilm('uneven.mp4', { filter: "select='lt(n,10)+not(mod(n,5))'", options: '-fps_mode vfr' });

async function turnedFilm(): Promise<File> {
  const sideways = await countingFilm('side.mp4', { filter: 'transpose=clock' });
  // The second is how ffmpeg says it before version 6.
  return ffmpeg('-display_rotation 90 -i input -c copy', 'phone.mov', sideways).catch(() =>
    ffmpeg('-i input -c copy -metadata:s:v rotate=90', 'phone.mov', sideways),
  );
}

test.each([
  ['VP9', () => countingFilm('film.webm'), count(0, 30)],
  ['60 frames a second', () => countingFilm('film.mkv', { fps: 60, seconds: 2 }), count(0, 30, 2)],
  ['a turned phone clip', turnedFilm, count(0, 30)],
  [
    'a variable frame rate',
    unevenFilm,
    count(0, 30).map(frame => (frame < 10 ? frame : frame - (frame % 5))),
  ],
])('a source without sound is exported: %s', async (_, make, frames) => {
  const film = await make();
  for (const overlay of [ROADS.plain, ROADS.painted]) {
    const file = await exported({ film, overlay, main: [videoClip('a', { length: 1 })] });
    expect(await readFrameNumbers(file)).toEqual(frames);
    expect(await describeStreams(file)).not.toContain('audio');
  }
});

const REC_709 = '-vf scale=out_color_matrix=bt709 -colorspace bt709 -color_primaries bt709 -color_trc bt709';

test.each([
  ['mp4', 'Rec. 709', REC_709],
  ['webm', 'Rec. 709', REC_709],
  ['mp4', 'a small film without tags', ''],
] as const)('%s keeps the colours of %s where painting begins and ends', async (format, _, tagged) => {
  const film = await ffmpeg(
    `-f lavfi -i pal75bars=s=128x72:d=1,format=rgb24 ${tagged} -pix_fmt yuv420p`,
    'bars.mp4',
  );
  const main = [videoClip('a', { length: 0.9 })];
  const file = await exported({ film, main, overlay: painting(0.3, 0.3) }, { format });
  const decoded = await colours(file, 8, 8);
  // Encoding alone moves the chroma by a step or two, and each step is 2 in blue.
  expect(decoded).toEqual(near(await colours(film, 8), 5));
  // The browser's own conversion would be off by 10 in blue.
  for (const frame of [9, 18]) expect(await colours(file, 8, frame)).toEqual(near(decoded, 4));
});

test('a file that is cut off fails the export only where its lost frames show', async () => {
  const whole = await countingFilm('whole.mp4', { options: '-movflags +faststart' });
  const film = new File([whole.slice(0, -500)], 'part.mp4');
  const part = (from: number) => ({ film, main: [videoClip('a', { length: 1, trimStart: seconds(from) })] });
  expect(await readFrameNumbers(await exported(part(0)))).toEqual(count(0, 30));
  expect(await run(part(3))).toEqual({
    success: false,
    error: '片段「a」：视频画面解码失败，文件可能已损坏',
  });
  expect(await run({ ...part(3.5), film: whole })).toMatchObject({ success: true });
});

test('a film of another pixel format is painted between others', async () => {
  const options = '-pix_fmt yuv444p -profile:v 1';
  const assets = [mediaAsset('rich', { file: await countingFilm('rich.webm', { seconds: 1, options }) })];
  const main = [videoClip('a', { length: 0.2 }), videoClip('b', { mediaId: 'rich', at: 0.2, length: 0.2 })];
  const file = await exported({ assets, main });
  expect(await readFrameNumbers(file)).toEqual([...count(0, 6), ...count(0, 6)]);
});

test('a cover replaces only the first frame; an odd size loses a row and a column', async () => {
  const main = [videoClip('a', { length: 0.2 })];
  expect(await readFrameNumbers(await exported({ main }, { coverTime: seconds(9) }))).toEqual([
    5, 1, 2, 3, 4, 5,
  ]);

  const coverImage = await ffmpeg('-f lavfi -i color=red:s=40x90 -frames:v 1', 'cover.png');
  const file = await exported({ main, settings: { canvasSize: { width: 129, height: 73 } } }, { coverImage });
  expect(await describeStreams(file)).toContain('#dimensions 0: 128x72');
  expect(await colours(file, 2)).toEqual(near([255, 0, 0, 255, 0, 0], 8));
  expect((await readFrameNumbers(file)).slice(1)).toEqual(count(1, 5));
  const odd = await exported(
    { main, settings: { canvasSize: { width: 129, height: 73 } } },
    { format: 'webm' },
  );
  expect(await describeStreams(odd)).toContain('#dimensions 0: 129x73');
  expect(await readFrameNumbers(odd)).toEqual(count(0, 6));
});

test.each([
  ['before anything is written', false],
  ['unless it is hidden', true],
])('a film that cannot be decoded is refused %s', async (_, hidden) => {
  const old = mediaAsset('old', { file: await countingFilm('old.mov', { options: '-c:v mpeg4' }) });
  const clip = { ...videoClip('b', { at: 1, length: 1, mediaId: 'old' }), hidden };
  const onProgress = vi.fn();
  const editor = await open({ main: [videoClip('a', { length: 1 }), clip], assets: [old] });
  const result = await editor.renderer.exportProject({ options: MP4, onProgress });
  expect([result.success, onProgress.mock.calls.length > 0]).toEqual([hidden, hidden]);
});

test('what cannot be exported is refused in Chinese; sound that cannot be decoded gives a warning', async () => {
  const main = [videoClip('a', { length: 0.2, params: { muted: true } })];
  const storedBefore = await storedFiles();
  const film = await countingFilm('old.mov', { seconds: 1, options: '-c:v mpeg4' });
  const results = [
    await run({}),
    await run({ main }, { format: 'mp3' }),
    await run({ main }, { coverImage: new Blob(['no picture']) }),
    await run({ main, film }),
    await run({ main, settings: { canvasSize: { width: 20_000, height: 4000 } } }),
  ];
  expect(results.map(result => !result.success && result.error)).toEqual([
    '项目为空',
    '工程里没有可导出的音频',
    '封面图片无法读取，请换一张',
    '片段「a」：视频编码格式不支持解码',
    expect.stringContaining('无法把 20000×4000 的画面编码为 MP4'),
  ]);
  expect(await storedFiles()).toEqual(storedBefore);

  const assets = [mediaAsset('sound', { type: 'audio' })];
  await exported({ main, assets, audio: [track('music', [audioClip('配乐', { length: 0.2 })])] });
  expect(useToasts.getState().toasts).toMatchObject([{ kind: 'warning', description: '配乐' }]);

  useToasts.setState({ toasts: [] });
  await exported({ main: [...main, videoClip('丢失', { at: 0.2, length: 0.2, mediaId: 'gone' })] });
  expect(useToasts.getState().toasts).toMatchObject([{ kind: 'warning', description: '丢失' }]);
});

test.each([
  [4096, 4096],
  [3024, 4032],
  [4000, 3000],
  [6000, 4000],
  [4080, 3060],
])('a cut that takes its size from a still of %d × %d can be written as MP4', async (width, height) => {
  const still = mediaAsset('picture', { type: 'image', width, height });
  const editor = openCut({ assets: [still] });
  editor.timeline.insertElement({ element: imageClip('a'), placement: { mode: 'auto' } });
  const size = editor.project.getActive().settings.canvasSize;
  expect(size.width / size.height).toBeCloseTo(width / height, 2);
  expect(size.width * size.height).toBeGreaterThan(9_300_000);
  expect(await canEncodeVideo('avc', size)).toBe(true);
});

test('a cut whose size is too large for MP4 by a few rows loses them', async () => {
  const main = [videoClip('a', { length: 0.1 })];
  const file = await exported({ main, settings: { canvasSize: { width: 2660, height: 3546 } } });
  expect(await describeStreams(file)).toContain('#dimensions 0: 2656x3536');
});

test('a long film tells its progress, and a cancel leaves nothing behind', async () => {
  const main = count(0, 40).map(index => videoClip(`clip${index}`, { at: index * 8, length: 8 }));
  const told: number[] = [];
  const result = await (await open({ main })).renderer.exportProject({
    options: MP4,
    onProgress: ({ progress }) => told.push(progress),
    onCancel: () => (told.at(-1) ?? 0) > 0.08,
  });
  expect(result).toEqual({ success: false, cancelled: true });
  expect(told.length).toBeGreaterThan(20);
  expect(told).toEqual(told.toSorted((a, b) => a - b));
  expect(await storedFiles()).toEqual([]);
});

test('a new export neither revives a cancelled one nor shows its end', async () => {
  const { project } = await open({ main: [videoClip('a', { length: 0.5 })] });
  const cancelled = project.export({ options: MP4 });
  project.cancelExport();
  const next = project.export({ options: MP4 });
  expect(await cancelled).toEqual({ success: false, cancelled: true });
  expect(project.getExportState()).toMatchObject({ isExporting: true, result: null });
  await next;
  expect(project.getExportState()).toMatchObject({
    isExporting: false,
    progress: 1,
    result: { success: true },
  });
});

test('a start removes the files of earlier pages, but not one that is still in use', async () => {
  const file = await exported({ main: [videoClip('a', { length: 0.1 })] });
  const directory = await (await navigator.storage.getDirectory()).getDirectoryHandle(EXPORTS_DIRECTORY);
  await directory.getFileHandle('left-over', { create: true });
  await sweepExportFiles();
  expect(await storedFiles()).toEqual([expect.not.stringContaining('left-over')]);
  expect(await readFrameNumbers(file)).toEqual([0, 1, 2]);
});

test('a snapshot shows the frame at the playhead, at most the last', async () => {
  const { playback, project, renderer } = await open({ main: [videoClip('a', { length: 2 })] });
  const active = project.getActive();
  project.setActiveProject({ project: { ...active, metadata: { ...active.metadata, name: ' 上/下:集 ' } } });
  playback.seek({ time: seconds(2) });
  const snapshot = await renderer.createSnapshot();
  expect(snapshot).toMatchObject({ success: true, filename: '上-下-集-00-00-01-29.png' });
  expect(snapshot.success && (await readFrameNumbers(snapshot.blob))).toEqual([59]);
});
