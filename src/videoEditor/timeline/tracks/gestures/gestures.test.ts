/*
 * Checks group moves, trims and drops on small cuts whose rows are compared as text, such as `s
 * 7-9`. Most tests build a cut, hand clips and a target to the planning functions, pass the result
 * to the editor and read the tracks back, so they cover the plan and the edit together. One test
 * only asks for a drop target. The last ones drop cards through a reduced view, in sequences where
 * each drop meets what the earlier ones left.
 */
import {
  audioClip,
  imageClip,
  inRow,
  mediaAsset,
  sceneTracks,
  seconds,
  spans,
  textClip,
  track,
  videoClip,
} from '@tests/builders/cut';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { expect, test } from 'vitest';
import type { EditorCore } from '../../../core/EditorCore';
import { DEFAULT_FPS as fps } from '../../../model/defaults';
import { listElements, listTracks } from '../../../model/tracks';
import { keepPlaces, layoutRows } from '../../view/rows';
import { timeToPixels } from '../../view/scale';
import type { TimelineView } from '../../view/TimelineView';
import { executeAssetDrop, planCardDrop } from './assetDrop';
import { computeDropTarget } from './dropTarget';
import { buildMoveGroup, resolveGroupMove } from './groupMove';
import { collectTrimMembers, computeTrimResult } from './trim';

/**
 * Each character of `ids` is one clip, and their order counts: the move tests take the first as
 * the anchor. The display indexes are upper 0, locked 1, lower 2, main 3 and voice 4.
 */
function open(magnet: boolean, ids: string) {
  const editor = openCut({
    magnet,
    linkage: false,
    overlay: [
      track('upper', [textClip('s', { at: 1, length: 2 }), textClip('t', { at: 4, length: 2 })]),
      track('locked', [textClip('x', { at: 20, length: 1 })], { locked: true }),
      track('lower', [textClip('u', { at: 3, length: 2 })]),
    ],
    main: [
      videoClip('a', { length: 4, trimStart: seconds(1), trimEnd: seconds(3) }),
      videoClip('b', { at: 4, length: 1, trimStart: seconds(12), trimEnd: seconds(4), retime: { rate: 2 } }),
    ],
    audio: [track('voice', [audioClip('v', { length: 3 })])],
  });
  const tracks = tracksOf(editor);
  const elements = [...ids].flatMap(id => listElements(tracks).filter(({ elementId }) => elementId === id));
  // Reads the tracks anew at each call, unlike `tracks`, which holds the cut as it was opened.
  const rows = () => listTracks(tracksOf(editor)).map(each => spans(each).join(', '));
  const before = rows();
  return { editor, tracks, elements, changedRows: () => rows().filter(row => !before.includes(row)) };
}

// The first of the ids is the clip in the hand; the row is where it is let go.
test.each([
  [
    'a group keeps its rows, passes the locked one and leaves its clip',
    'sux',
    0,
    7,
    ['t 4-6, s 7-9', 'u 9-11'],
  ],
  ['clips of one track stay together', 'st', 0, 2, ['s 2-4, t 5-7']],
  ['also on a new track', 'stu', 2, 20.5, ['s 20.5-22.5, t 23.5-25.5', 'u 22.5-24.5']],
  ['the earliest member stops at zero', 'us', 2, 0, ['s 0-2, t 4-6', 'u 2-4']],
  ['a member without room sends all to new tracks', 'us', 2, 5, ['s 3-5', 't 4-6', 'u 5-7']],
  ['sound and picture move together', 'uv', 2, 5, ['u 5-7', 'v 2-5']],
  ['but not to new tracks', 'sv', 0, 4, []],
  ['a move leaves no gap at the head of the main track', 'a', 3, 1, []],
])('%s', (_name, ids, trackIndex, at, expected) => {
  // For `us` at 5 s, s starts two seconds before u and would lie at 3-5, across t at 4-6. The
  // upper row has no room, so both clips get new tracks. At 0 s the same offset holds u at 2, with
  // s at 0.
  const { editor, tracks, elements, changedRows } = open(false, ids);
  const group = elements[0] && buildMoveGroup({ tracks, anchorRef: elements[0], selectedElements: elements });
  const dropTarget = { trackIndex, isNewTrack: false, xPosition: seconds(at) };
  const result = group && resolveGroupMove({ group, tracks, dropTarget, mainTrackMagnet: false });
  // A refused move changes nothing, so an empty expectation covers both a refusal and a move that
  // ends where it began. For `sv`, t is in the way of s, and text and sound cannot both go to new
  // tracks.
  if (result) editor.timeline.moveElements(result);
  // Both sides are sorted, so the order of the rows is not checked here.
  expect(changedRows().sort()).toEqual(expected.toSorted());
});

test.each([
  [
    'shots that are dragged together join the film elsewhere, with the title of one of them',
    ['d', 'b', 'last'],
    2,
    ['last 7-10, first 13-16', 'text 13-15', 'b 0-6, d 6-12, a 12-18, c 18-24'],
  ],
  [
    'a shot that goes along with its title stays in the film',
    ['last', 'd'],
    1,
    ['first 7-10', 'last 1-4, text 7-9', 'd 0-6, a 6-12, b 12-18, c 18-24'],
  ],
  [
    'also when the title gets a new track',
    ['last', 'd'],
    0,
    ['last 1-4', 'first 7-10', 'text 7-9', 'd 0-6, a 6-12, b 12-18, c 18-24'],
  ],
])('%s', (_name, ids, trackIndex, expected) => {
  // Each title begins one second into a shot: `first` and `text` over a, `last` over d. When a is
  // pushed to 6, its two titles therefore start at 7.
  const editor = openCut({
    overlay: [
      track('titles', [textClip('first', { at: 1, length: 3 }), textClip('last', { at: 19, length: 3 })]),
      track('texts', [textClip('text', { at: 1, length: 2 })]),
    ],
    main: ['a', 'b', 'c', 'd'].map((id, index) => videoClip(id, { at: index * 6, length: 6 })),
  });
  const tracks = tracksOf(editor);
  const selectedElements = ids.flatMap(id =>
    listElements(tracks).filter(({ elementId }) => elementId === id),
  );
  const [anchorRef] = selectedElements;
  const group = anchorRef && buildMoveGroup({ tracks, anchorRef, selectedElements });
  // Time zero is where the anchor is held. With `last` in the hand, d starts one second before it
  // and takes the seam at 0, which puts the title at 1. With d in the hand, b is the earlier shot
  // and goes to the seam first, with d behind it.
  const dropTarget = {
    trackIndex,
    isNewTrack: trackIndex === 0,
    xPosition: 0,
    isMainTrackSeam: trackIndex === 2,
  };
  const result = group && resolveGroupMove({ group, tracks, dropTarget, mainTrackMagnet: true });
  if (result) editor.timeline.moveElements(result);
  expect(listTracks(tracksOf(editor)).map(each => spans(each).join(', '))).toEqual(expected);
});

test('a title that is dragged with its shot onto a row where another one lies over that gets a new row', () => {
  const editor = openCut({
    overlay: [
      track('upper', [textClip('other', { length: 3 })]),
      track('lower', [textClip('title', { length: 3 })]),
    ],
    main: [videoClip('a', { length: 6 })],
  });
  const tracks = tracksOf(editor);
  const anchorRef = { trackId: 'lower', elementId: 'title' };
  const selectedElements = [anchorRef, { trackId: 'main', elementId: 'a' }];
  const group = buildMoveGroup({ tracks, anchorRef, selectedElements });
  const dropTarget = { trackIndex: 0, isNewTrack: false, xPosition: seconds(0.1) };
  // The only shot is in the group, so it keeps its start of 0 and nothing in the film is pushed.
  // The room check therefore applies: `title` at 0-3 meets `other` at 0-3, and a new track opens
  // at index 0.
  const result = group && resolveGroupMove({ group, tracks, dropTarget, mainTrackMagnet: true });
  if (result) editor.timeline.moveElements(result);
  expect(tracksOf(editor).overlay.map(spans)).toEqual([['title 0-3'], ['other 0-3']]);
});

test('a picture that begins just over a shot of the film goes in before that when it is dragged straight down', () => {
  const editor = openCut({
    overlay: [track('upper', [imageClip('new', { at: 5 })])],
    main: inRow(imageClip, 5, 'a', 'b'),
  });
  const tracks = tracksOf(editor);
  const anchorRef = { trackId: 'upper', elementId: 'new' };
  const group = buildMoveGroup({ tracks, anchorRef, selectedElements: [anchorRef] });
  const dropTarget = { trackIndex: 1, isNewTrack: false, xPosition: seconds(5) };
  // The start stays at 5, so the time alone would not count as a move. The change of track does,
  // which skips the room check and lets b give way instead of sending the picture to a new track.
  const result = group && resolveGroupMove({ group, tracks, dropTarget, mainTrackMagnet: true });
  if (result) editor.timeline.moveElements(result);
  expect(spans(tracksOf(editor).main)).toEqual(['a 0-5', 'new 5-10', 'b 10-15']);
});

test.each([
  ['c', 0.9, 'abcd'],
  ['c', 1.1, 'abdc'],
  ['c', -0.9, 'abcd'],
  ['c', -1.1, 'acbd'],
  ['c', -4.9, 'acbd'],
  ['c', -5.1, 'cabd'],
  ['b', 1.9, 'abcd'],
  ['b', 2.1, 'acbd'],
  ['b', 5.1, 'acdb'],
  ['bc', 1.1, 'adbc'],
  ['cb', 1.1, 'adbc'],
  ['cb', -2.9, 'abcd'],
  ['cb', -3.1, 'bcad'],
  ['tc', 0.9, 'abcd'],
  ['tc', 1.1, 'abdc'],
  ['tc', -5.1, 'cabd'],
])('%s goes behind a neighbour when it covers more than half of that: by %d s', (ids, by, expected) => {
  // The thresholds follow from the lengths. To pass d, which is 2 s long, c must travel more than
  // 1 s. To the left it passes b after 1 s, and a after 2 s for the whole of b plus 3 s for half
  // of a, hence 5.
  const editor = openCut({
    overlay: [track('titles', [textClip('t', { at: 7.5, length: 2 })])],
    main: [
      videoClip('a', { length: 6 }),
      videoClip('b', { at: 6, length: 2 }),
      videoClip('c', { at: 8, length: 4 }),
      videoClip('d', { at: 12, length: 2 }),
    ],
  });
  const tracks = tracksOf(editor);
  const refs = [...ids].flatMap(id => listElements(tracks).filter(({ elementId }) => elementId === id));
  const group = refs[0] && buildMoveGroup({ tracks, anchorRef: refs[0], selectedElements: refs });
  // The shift is counted from the anchor's start, also when that is the title: t starts at 7.5 and
  // c at 8, so `tc` by 1.1 puts c at 9.1, just as `c` alone does.
  const xPosition = (group?.anchor.element.startTime ?? 0) + seconds(by);
  const dropTarget = { trackIndex: ids.startsWith('t') ? 0 : 1, isNewTrack: false, xPosition };
  const result = group && resolveGroupMove({ group, tracks, dropTarget, mainTrackMagnet: true });
  if (result) editor.timeline.moveElements(result);
  // Only the order of the shots is compared, not their times or the title's.
  expect(tracksOf(editor).main.elements.map(({ id }) => id)).toEqual([...expected]);
});

test.each([
  ['a neighbour stops the edge', false, 'a', 'right', 2, []],
  ['on the magnet’s track it gives way', true, 'a', 'right', 1, ['a 0-5, b 5-6']],
  ['the first clip regains its head', true, 'a', 'left', -9, ['a 0-5, b 5-6']],
  ['a head pulled past the clip before keeps the order', true, 'b', 'left', -9, ['a 0-4, b 4-11']],
  ['a fast clip has half as much tail', false, 'b', 'right', 9, ['a 0-4, b 4-7']],
  [
    'the tightest member decides, and a locked one stays',
    false,
    'usx',
    'left',
    -2,
    ['s 0-3, t 4-6', 'u 2-5'],
  ],
  ['one frame is left', false, 'v', 'right', -9, [`v 0-${1 / 30}`]],
] as const)('a trim: %s', (_name, mainTrackMagnet, ids, side, by, expected) => {
  // Hidden material limits a trim outwards, measured at the clip's speed. At rate 2, the 12 s
  // before b last 6 s, so its left edge yields 7 s in all, and the 4 s after it last 2 s, so its
  // right edge stops at 7. In `usx`, s reaches zero after 1 s, and u stops with it.
  const { editor, tracks, elements, changedRows } = open(mainTrackMagnet, ids);
  const members = collectTrimMembers({ tracks, elements, mainTrackMagnet });
  editor.timeline.updateElements(computeTrimResult({ members, side, deltaTime: seconds(by), fps }));
  // With the magnet only the row that begins with a, the main track, is compared; changes in other
  // rows are left out.
  expect(changedRows().filter(row => !mainTrackMagnet || row.startsWith('a'))).toEqual(expected);
});

test('a logo that began between two frames is trimmed to time zero, and to the clip after it', () => {
  const logo = textClip('logo', { at: 0.11, length: 1 });
  const editor = openCut({ overlay: [track('logos', [logo, textClip('next', { at: 2 })])] });
  // The second trim builds on the first: the logo goes from 0.11-1.11 to 0-1.11, and then to 0-2,
  // where `next` begins.
  for (const [side, by] of [
    ['left', -0.11],
    ['right', 0.89],
  ] as const) {
    const elements = [{ trackId: 'logos', elementId: 'logo' }];
    const members = collectTrimMembers({ tracks: tracksOf(editor), elements, mainTrackMagnet: true });
    editor.timeline.updateElements(computeTrimResult({ members, side, deltaTime: seconds(by), fps }));
  }
  // The length of `next` is not set here, so only its start is checked.
  expect(tracksOf(editor).overlay.map(spans)).toEqual([['logo 0-2', expect.stringMatching(/^next 2-/)]]);
});

test('a picture that is let go where a row has just gone, over the main track, gets a new row there', () => {
  const main = [videoClip('a', { length: 4 })];
  const before = sceneTracks({ overlay: [track('upper', [videoClip('b', { length: 2 })])], main });
  const tracks = sceneTracks({ main });
  const drop = {
    tracks,
    zoomLevel: 1,
    elementType: 'image',
    elementDuration: seconds(1),
    startTime: 0,
  } as const;
  // The tops come from the layout with the upper row still in it, so the main track keeps its old
  // place and leaves a gap above.
  const tops = new Map(layoutRows(before).map(({ track, top }) => [track.id, top]));
  const rows = keepPlaces(layoutRows(tracks), tops);
  const targetAt = (y: number) =>
    computeDropTarget({ ...drop, rows, mainTrackMagnet: true, point: { x: 0, y } });
  // At 20 the point lies in that gap and hits no row, so only a new track can come, before index
  // 0. At 80 it lies on the main track.
  expect([20, 80].map(targetAt)).toMatchObject([{ trackIndex: 0, isNewTrack: true }, { isNewTrack: false }]);
});

const pointer = { clientX: 0, clientY: 0, shiftKey: false };

/**
 * Has just the fields listed here, and the cast hides that from the compiler: code under test that
 * reads another field gets undefined. `contentPoint` ignores the pointer and answers with the
 * given time and height.
 */
function viewAt(editor: EditorCore, at: number, y = 10) {
  const state = { rows: layoutRows(tracksOf(editor)), zoomLevel: 1 };
  const contentPoint = () => ({ x: timeToPixels(seconds(at), 1), y });
  return { editor, fps, state, contentPoint } as unknown as TimelineView;
}

test('a title that is dropped over a picture ends with it, and the next one has room beside it', () => {
  const editor = openCut({ overlay: [track('titles', [])], main: inRow(imageClip, 3, 'a', 'b', 'c') });
  const card = { type: 'text', id: 'title', name: '标题', content: '标题' } as const;
  // With its full length it would end at a cut.
  expect(planCardDrop(viewAt(editor, 1), card, pointer).snapPoint).toBeFalsy();
  // The view is built for each drop, so that its rows include the title that the first one made.
  for (const at of [0, 3]) executeAssetDrop(viewAt(editor, at), card, pointer);
  expect(tracksOf(editor).overlay.map(spans)).toEqual([['标题 0-3', '标题 3-6']]);
});

test('a logo or a sticker that is dropped over the last picture ends with it, not with the song; elsewhere it has its full length', () => {
  const editor = openCut({
    overlay: [track('logos', [], { type: 'video' })],
    main: inRow(imageClip, 3, 'a', 'b', 'c'),
    audio: [track('song', [audioClip('song', { length: 30 })])],
    assets: [mediaAsset('logo', { type: 'image' })],
  });
  const card = { type: 'media', id: 'logo', name: 'logo', mediaType: 'image' } as const;
  // The pictures end at 9. A logo at 1 has room for its 5 s, one at 7 is cut to 2 s, and one at 9
  // starts where no picture is left to end with, so it keeps its full length.
  for (const at of [1, 7, 9]) executeAssetDrop(viewAt(editor, at), card, pointer);
  // At this height the drop lands on the main track and lengthens the film to 14.
  executeAssetDrop(viewAt(editor, 8, 100), card, pointer);
  const sticker = { type: 'sticker', id: 'star', name: 'star', stickerId: 'star' } as const;
  // Must follow the drop on the main track: the sticker at 12 ends at 14 because the film now
  // does.
  for (const at of [1, 12]) executeAssetDrop(viewAt(editor, at), sticker, pointer);
  expect([...tracksOf(editor).overlay, tracksOf(editor).main].map(spans)).toEqual([
    ['star 1-6', 'star 12-14'],
    ['logo 1-6', 'logo 7-9', 'logo 9-14'],
    ['a 0-3', 'b 3-6', 'c 6-9', 'logo 9-14'],
  ]);
});
