/*
 * Checks the Jianying draft from both ends: most tests pass a small cut to `buildJianyingDraft`
 * and compare the segments, materials and files that come out, while one runs the whole export
 * against a fake bridge. Both ways start from the same source, which holds a film, a picture and a
 * sound. Expected times are in microseconds, so 2e6 stands for two seconds. The remaining cases
 * cover the list of features that stay behind and the shortening of file names.
 */
import {
  audioClip,
  channel,
  effectClip,
  type GivenTracks,
  graphicClip,
  imageClip,
  mediaAsset,
  sceneTracks,
  seconds,
  stickerClip,
  textClip,
  track,
  videoClip,
} from '@tests/builders/cut';
import { expect, test } from 'vitest';
import { BridgeError, type WorkbenchBridge } from '../../bridge/bridgeClient';
import type { LibraryAudioElement } from '../../model/elements';
import type { ProjectBackground } from '../../model/project';
import { buildJianyingDraft } from './buildDraft';
import { describeDropped } from './droppedFeatures';
import { exportJianyingDraft } from './exportDraft';
import { materialFileName } from './fileNames';

const black: ProjectBackground = { type: 'color', color: '#000000' };

/**
 * The blank project name makes the export test fall back to 未命名, and the slash in `a/b.mp4` has to
 * become an underscore in the copied file's name.
 */
const sourceOf = (tracks: GivenTracks, background: ProjectBackground = black) => ({
  projectName: ' ',
  tracks: sceneTracks(tracks),
  media: [
    mediaAsset('film', { name: 'a/b.mp4' }),
    mediaAsset('picture', { type: 'image' }),
    mediaAsset('sound', { type: 'audio' }),
  ],
  canvas: { width: 1920, height: 1080 },
  background,
  fps: 30,
});

/**
 * Flattens the segments of all tracks in track order, so that a test can address them by position
 * without knowing their track.
 */
function build(tracks: GivenTracks, background?: ProjectBackground) {
  // The backslash as separator shows up in the paths of materials, such as
  // `D:\d\materials\1-a_b.mp4`, whereas `relPath` keeps its forward slash.
  const place = { draftName: 'd', draftRoot: 'D:', draftDir: 'D:\\d', sep: '\\', nowMs: 1 };
  const draft = buildJianyingDraft({ ...sourceOf(tracks, background), ...place });
  const { materials, tracks: built } = draft.draftContent;
  return { ...draft, materials, segments: built.flatMap(({ segments }) => segments) };
}

/**
 * A one-second transition between two clips. Its type doubles as its id, so a track should hold
 * each type once.
 */
const seam = (type: string, leftElementId: string, rightElementId: string) => ({
  id: type,
  type,
  leftElementId,
  rightElementId,
  duration: seconds(1),
});

test('clips keep their times, sound and placement, and share materials and files', () => {
  // At -20 dB the gain is 10^(-20/20) = 0.1, and opacity 1.4 is clamped to 1. The negative scale
  // turns into a horizontal flip with scale 1. On a canvas of 1920 × 1080, 480 / 960 gives x = 0.5
  // and 270 / 540, turned upwards, gives y = -0.5.
  const params = {
    volume: -20,
    opacity: 1.4,
    'transform.scaleX': -1,
    'transform.positionX': 480,
    'transform.positionY': 270,
  };
  // The image comes first in the list but last in time, and is expected as the last segment:
  // segments follow the clock, not the order given. The fades of 6 s and 4 s are too long for a
  // clip of 5 s and shrink in proportion to 3 s and 2 s.
  const clips = [
    imageClip('c', { at: 11, length: 1 }),
    videoClip('a', {
      at: 2,
      trimStart: seconds(1),
      retime: { rate: 2 },
      params,
      fadeIn: seconds(6),
      fadeOut: seconds(4),
    }),
    videoClip('b', { at: 7, length: 2, isSourceAudioEnabled: false }),
    videoClip('cropped', { at: 9, length: 2, crop: { x: 0.25, y: 0, width: 0.5, height: 1 } }),
  ];
  const { segments, materials, files, draftContent, draftMeta } = build({
    main: track('main', clips, { transitions: [seam('dissolve', 'a', 'b')] }),
  });
  // Five seconds at double speed use ten seconds of source, from 1 s to 11 s. The second clip
  // shares the first one's material and is silent, since its source audio is off. The crop belongs
  // to the material, so the cropped clip needs a material of its own.
  expect(segments).toMatchObject([
    {
      target_timerange: { start: 2e6, duration: 5e6 },
      source_timerange: { start: 1e6, duration: 10e6 },
      speed: 2,
      volume: 0.1,
      extra_material_refs: [
        materials.speeds[0]?.id,
        materials.transitions[0]?.id,
        materials.audio_fades[0]?.id,
      ],
      clip: {
        alpha: 1,
        flip: { horizontal: true, vertical: false },
        scale: { x: 1 },
        transform: { x: 0.5, y: -0.5 },
      },
    },
    { volume: 0, material_id: segments[0]?.material_id },
    { material_id: materials.videos[1]?.id },
    { speed: 1, volume: 1, source_timerange: { start: 0, duration: 1e6 } },
  ]);
  // The 11e6 of the first material reaches to the end of the source range above, 1 s of trim and
  // 10 s played.
  expect(materials).toMatchObject({
    videos: [
      { path: 'D:\\d\\materials\\1-a_b.mp4', duration: 11e6 },
      {
        path: 'D:\\d\\materials\\1-a_b.mp4',
        duration: 5e6,
        crop: { upper_left_x: 0.25, lower_right_x: 0.75 },
      },
      { type: 'photo' },
    ],
    audio_fades: [{ fade_in_duration: 3e6, fade_out_duration: 2e6 }],
    transitions: [{ name: '叠化', duration: 1e6 }],
  });
  // Two materials show the film, yet it is copied once.
  expect(files.map(({ relPath }) => relPath)).toEqual(['materials/1-a_b.mp4', 'materials/2-picture']);
  // The picture ends at 11 + 1 = 12 s. The 45 are the kinds of material in the format, so a used
  // list under a misspelt key would raise the count.
  expect([draftContent.duration, draftMeta.tm_duration, Object.keys(materials).length]).toEqual([
    12e6, 12e6, 45,
  ]);
});

test('neighbours meet exactly, though a frame is no whole number of microseconds', () => {
  // Two frames last 66,666.67 µs. Rounding each length by itself would put the second end at
  // 133,334, past the next start at 133,333. The second clip must therefore last 66,666, the
  // difference of its rounded ends.
  const main = [0, 1, 2].map(index => videoClip(`${index}`, { at: (index * 2) / 30, length: 2 / 30 }));
  const ranges = build({ main }).segments.map(({ target_timerange: { start, duration } }) => [
    start,
    start + duration,
  ]);
  expect(ranges).toEqual([
    [0, 66_667],
    [66_667, 133_333],
    [133_333, 200_000],
  ]);
});

test('tracks go from the bottom up, without the hidden and the empty', () => {
  // The text has five characters and an emoji of two UTF-16 units, hence the range up to 7. In
  // `#0Af8` the last digit is the opacity, 0x88 / 255 = 0.53.
  const params = {
    content: '海边的风大🌊',
    color: '#ff0000',
    textAlign: 'right',
    'background.enabled': true,
    'background.color': '#0Af8',
  };
  // Overlay tracks are given from the top down, so V comes out below T. The blank text leaves
  // neither a segment nor a material.
  const { draftContent, segments, materials } = build({
    main: [videoClip('a')],
    overlay: [
      track('T', [textClip('t', { params }), textClip(' ', { at: 5 })]),
      track('hidden', [videoClip('h')], { hidden: true }),
      track('empty', [videoClip('e', { hidden: true })]),
      track('V', [imageClip('v')]),
    ],
    audio: [track('A', [audioClip('s')], { muted: true })],
  });
  expect(draftContent.tracks.map(({ name, attribute }) => `${name} ${attribute}`)).toEqual([
    'video-1 0',
    'video-2 0',
    'text-3 0',
    'audio-4 1',
    // The sound of the two films that aren't seen.
    'audio-5 0',
    'audio-6 0',
  ]);
  // Each track ends up with one segment here, so the render indexes simply count the tracks.
  expect(segments.map(segment => segment.render_index)).toEqual([0, 1, 2, 3, 4, 5]);
  expect(materials.texts).toMatchObject([
    { alignment: 2, check_flag: 23, background_color: '#00aaff', background_alpha: expect.closeTo(0.53, 2) },
  ]);
  expect(JSON.parse(materials.texts[0]?.content ?? '').styles).toMatchObject([
    { range: [0, 7], fill: { content: { solid: { color: [1, 0, 0] } } } },
  ]);
});

test('an animated clip is carried over as it is seen and heard for most of its length', () => {
  // Both channels reach their last value after one second and hold it for the rest of the clip.
  // That value is the one expected: opacity 0.5, and -20 dB as 0.1.
  const animations = { opacity: channel([0, 0], [1, 0.5]), volume: channel([0, -60], [1, -20]) };
  expect(build({ main: [videoClip('a', { animations })] }).segments).toMatchObject([
    { clip: { alpha: 0.5 }, volume: 0.1 },
  ]);
});

test('everything that stays behind is listed', () => {
  const effects = [{ id: 'e', type: 'blur', params: {}, enabled: true }];
  const library: LibraryAudioElement = { ...audioClip('雨'), sourceType: 'library', sourceUrl: 'rain.mp3' };
  // A brightness of 0 changes nothing, so A isn't listed under 调色 but B is. The lost clip has
  // effects too, but is named once, as missing, because none of it is exported.
  const clips = [
    videoClip('A', { effects, params: { 'color.brightness': 0, blendMode: 'screen' } }),
    videoClip('B', { at: 5, params: { 'color.brightness': 5 } }),
    videoClip('lost', { at: 10, mediaId: 'gone', effects }),
  ];
  // Each caption after the first departs from the defaults in one way: 二 in spacing, 三 in
  // decoration, 四 in alignment.
  const captions = ['一', '二', '三', '四'].map((name, at) =>
    textClip(name, {
      at,
      length: 1,
      params: {
        letterSpacing: at === 1 ? 2 : 0,
        textDecoration: at === 2 ? 'line-through' : 'none',
        textAlign: at === 3 ? 'left' : 'center',
      },
    }),
  );
  // Neither `spin` nor `flip` has a counterpart in Jianying. The flip isn't listed, because one of
  // its clips is lost anyway. Of the two faster sounds, 稳 keeps its pitch and so loses nothing.
  const { dropped } = build(
    {
      main: track('main', clips, { transitions: [seam('spin', 'A', 'B'), seam('flip', 'B', 'lost')] }),
      overlay: [
        track('G', [stickerClip('旗'), graphicClip('框', { at: 5 })]),
        track('E', [effectClip('模糊')]),
        track('T', captions),
      ],
      audio: [
        track('S', [
          library,
          audioClip('配乐', { at: 5, animations: { volume: channel([0, 0], [1, -6]) } }),
          audioClip('快', { at: 6, retime: { rate: 2 } }),
          audioClip('稳', { at: 7, retime: { rate: 2, maintainPitch: true } }),
        ]),
      ],
    },
    { type: 'blur', blurIntensity: 10 },
  );
  // The order is that of the labels, not that in which the features were found. Four captions lose
  // their font, of which three are named before the count.
  expect(dropped.map(describeDropped)).toEqual([
    '素材丢失的片段：lost',
    '音效库的音频：雨',
    '贴纸：旗',
    '图形：框',
    '画布背景：模糊',
    '特效轨道：模糊',
    '转场：A → B',
    '片段特效：A',
    '调色：B',
    '关键帧动画：配乐',
    '混合模式：A',
    '变速后的音调：快',
    '字体（改用默认字体）：一、二、三 等 4 处',
    '左对齐、右对齐文字的准确位置：四',
    '字间距和行高：二',
    '删除线：三',
  ]);
});

// The prefix `12-` takes three bytes. With 82 characters of three bytes and `.mp4` the name has
// 253 bytes, and one more would make 256. Sixty-three emoji of four bytes fill the 255 exactly.
// The line break becomes an underscore before the ends are trimmed, so it survives as one.
test.each([
  [`${'a'.repeat(150)}.mp4`, `${'a'.repeat(100)}.mp4`],
  [`${'长'.repeat(150)}.mp4`, `${'长'.repeat(82)}.mp4`],
  ['🎬'.repeat(70), '🎬'.repeat(63)],
  [' a/b:c\n ', 'a_b_c_'],
  ['', 'media'],
])('a material is named safely, in at most 255 bytes: %#', (name, safe) =>
  expect(materialFileName(12, name)).toBe(`12-${safe}`),
);

// A message from the host is shown as it is. An empty one gives way to a text chosen by the
// error's code. `toThrow` looks for a part of the message, so the fragments suffice.
test.each([
  ['jianying.commit', new BridgeError('HOST_ERROR', '同名草稿已存在'), '同名草稿已存在'],
  ['jianying.putFile', new BridgeError('UNKNOWN_METHOD', ''), '请更新Tavrel'],
  ['jianying.putFile', new BridgeError('TIMEOUT', ''), '请稍后重试'],
])('a draft that fails in %s is aborted, and says why: %s', async (failing, failure, message) => {
  const calls: unknown[] = [];
  // Notes the call before it may throw, so the failing one is recorded as well. Every method gets
  // the answer that `begin` needs.
  async function call(method: string, params: object) {
    calls.push([method, params]);
    if (method === failing) throw failure;
    return { token: 't', draftDir: '/r/d', sep: '/' };
  }
  const bridge = { call } as WorkbenchBridge;
  const source = sourceOf({ main: [videoClip('a')] });
  await expect(
    exportJianyingDraft({ bridge, root: '/r', source, now: () => new Date(2026, 2, 5, 9, 7) }),
  ).rejects.toThrow(message);
  // Months count from 0 in `Date`, so 2 is March. The last call must be the abort, with the token
  // that `begin` gave.
  expect([calls[0], calls.at(-1)]).toEqual([
    ['jianying.begin', { root: '/r', draftName: '未命名-剪映草稿-20260305-0907' }],
    ['jianying.abort', { token: 't' }],
  ]);
});

test("each copied file stands once in Jianying's list of imports, where its materials name it", () => {
  // The sound clip plays the film's file, so three clips on two tracks lead to one import, of kind
  // `video`.
  const { draftMeta, materials, files } = build({
    main: [videoClip('a', { length: 2 }), videoClip('b', { at: 2, length: 2 })],
    audio: [track('sounds', [audioClip('s', { mediaId: 'film' })])],
  });
  const imports = draftMeta.draft_materials[0]?.value ?? [];
  expect(imports).toMatchObject([{ extra_info: 'a/b.mp4', metetype: 'video', type: 0 }]);
  expect(files).toHaveLength(1);
  // The loop covers both lists, since the video and the audio material must point to the same
  // entry by id and by path.
  for (const material of [...materials.videos, ...materials.audios])
    expect(material).toMatchObject({ local_material_id: imports[0]?.id, path: imports[0]?.file_Path });
});
