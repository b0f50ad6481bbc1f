/*
 * Runs edits on a short film of pictures and checks where the song under it ends afterwards. Each
 * test opens a cut, lays further sounds if it needs them, applies its edits in order to the same
 * editor, and compares the spans of the sounds as text. The order matters, since a later step
 * starts from the length that the earlier ones left. The speech values of the two recordings are
 * put into a shared cache before the cut is opened: below zero for the song, above it for the
 * voice.
 */
import {
  audioClip,
  imageClip,
  inRow,
  inSeconds,
  mediaAsset,
  seconds,
  spans,
  track,
} from '@tests/builders/cut';
import {
  add,
  drag,
  type Edit,
  onMain,
  piecesAt,
  remove,
  splitAll,
  trimTail,
} from '@tests/builders/mainEdits';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { expect, test } from 'vitest';
import { waveformSummaryCache } from '../../media/waveform/waveformSummaryCache';
import { elementEnd, type UploadAudioElement } from '../../model/elements';
import { elementVolumeDb } from '../../model/sound';

/** Four pictures of five seconds over a recording that is cut off with them. */
function openFilm(recording = 60, given: Partial<UploadAudioElement> = {}, isLocked = false) {
  waveformSummaryCache.speech.set('media:song', -0.1).set('media:voice', 0.2);
  // Of the recording, 20 s are heard and the rest is left as `trimEnd`, 40 s by default. That rest
  // is what lets the song be drawn out. `given` comes last, so that a case can override any of
  // this.
  const song = audioClip('song', {
    mediaId: 'song',
    length: 20,
    trimEnd: seconds(recording - 20),
    fadeOut: seconds(2),
    ...given,
  });
  return openCut({
    assets: ['song', 'voice'].map(id => mediaAsset(id, { type: 'audio', duration: recording })),
    main: inRow(imageClip, 5, 'a', 'b', 'c', 'd'),
    audio: [track('songs', [song], { locked: isLocked })],
  });
}
const songOf = (editor: ReturnType<typeof openFilm>) => tracksOf(editor).audio.flatMap(spans).join();
/**
 * Cuts pictures and song at one time and keeps what is on the left, so both get their new end in a
 * single edit.
 */
const cutOffAll =
  (at: number): Edit =>
  editor =>
    editor.timeline.splitElements({
      elements: piecesAt(editor, at),
      splitTime: seconds(at),
      retainSide: 'left',
    });
/**
 * One undo has to take back the picture and the new end of the song together: after `x` the song
 * goes from 24 back to 21.
 */
const undo: Edit = editor => editor.command.undo();

// Each row is a title, the recording's length, and edits with the span expected after each. `six`
// lasts 6 s and `x` 3 s, so 20 - 5 + 6 + 3 = 24. With no picture left there is no end to follow,
// and the song keeps its 20 s. A recording of 24 s stops at 24 under a film of 26, yet follows
// again once that is down to 21.
test.each<[string, number, ...[edit: Edit, song: string][]]>([
  [
    'pictures are deleted and put in',
    60,
    [remove('d'), 'song 0-15'],
    [add('six', 15), 'song 0-21'],
    [add('x', 0), 'song 0-24'],
    [undo, 'song 0-21'],
  ],
  ['one gets shorter and longer', 60, [trimTail('b', 2), 'song 0-17'], [trimTail('b', 8), 'song 0-23']],
  [
    'only one is left for a while',
    60,
    [remove('d'), 'song 0-15'],
    [remove('c'), 'song 0-10'],
    [remove('b'), 'song 0-5'],
    [add('x', 0), 'song 0-8'],
  ],
  [
    'all are exchanged',
    60,
    [({ timeline }) => timeline.deleteElements({ elements: ['a', 'b', 'c', 'd'].map(onMain) }), 'song 0-20'],
    [add('six', 0), 'song 0-6'],
    [add('x', 6), 'song 0-9'],
  ],
  [
    'the film lasts longer than the recording for a while',
    24,
    [add('six', 20), 'song 0-24'],
    [remove('b'), 'song 0-21'],
  ],
  [
    'both were cut off at once',
    60,
    [cutOffAll(17), 'song 0-17'],
    [remove('a'), 'song 0-12'],
    [add('six', 0), 'song 0-18'],
  ],
  [
    'the film ends before its last piece for a while',
    60,
    [splitAll(16), 'song 0-16,song 16-20'],
    [remove('c'), 'song 0-15'],
    [add('six', 0), 'song 0-21'],
  ],
])('a song that was cut off with the film still ends with it when %s', (_, recording, ...steps) => {
  const editor = openFilm(recording);
  for (const [edit, song] of steps) {
    edit(editor);
    expect(songOf(editor)).toBe(song);
  }
  // The fade belongs to the end of the song, so it has to be on the last piece whatever was cut
  // off or joined before.
  expect(tracksOf(editor).audio[0]?.elements.at(-1)).toMatchObject({ fadeOut: seconds(2) });
});

// The film shrinks from 20 to 18 s here. Only the sound under the last picture moves, from 15 to
// 13, and it keeps its 5 s as well.
test.each<[string, Parameters<typeof openFilm>, string]>([
  ['that ends by itself', [20], 'song 0-20'],
  ['that goes on over a black end', [60, { duration: seconds(23) }], 'song 0-23'],
  ['of words', [60, { mediaId: 'voice' }], 'song 0-20'],
  ['of the last picture', [60, { startTime: seconds(15), duration: seconds(5) }], 'song 13-18'],
  ['on a locked track', [60, {}, true], 'song 0-20'],
])('a sound %s keeps its length', (_, film, expected) => {
  const editor = openFilm(...film);
  trimTail('a', 3)(editor);
  expect(songOf(editor)).toBe(expected);
});

// The song has 40 s of recording left and could be drawn out, but the tune begins where it ends.
// So it stays at 15 even where a longer first picture pushes the tune to 16.
test.each<[string, Edit[], string]>([
  ['the last picture is exchanged', [remove('d'), add('six', 15)], 'song 0-15,tune 15-20'],
  ['the first one is', [remove('a'), add('six', 0)], 'song 0-15,tune 16-21'],
  ['the last two are', [remove('d'), remove('c'), add('six', 10), add('x', 16)], 'song 0-15,tune 15-20'],
])('a song before a closing tune is never drawn out over that when %s', (_, edits, expected) => {
  const editor = openFilm(60, { duration: seconds(15) });
  const { audio, ...pictures } = tracksOf(editor);
  const tune = audioClip('tune', { mediaId: 'song', at: 15, length: 5 });
  editor.timeline.updateTracks({ ...pictures, audio: [...audio, track('tunes', [tune])] });
  for (const edit of edits) edit(editor);
  expect(songOf(editor)).toBe(expected);
});

// Here the song is cut off at 15 first, and the tune is laid where no picture is yet. The new one
// makes the film end at 21, but the song must not run into the tune.
test('a song stays before what was laid behind the film when that gets its picture', () => {
  const editor = openFilm();
  remove('d')(editor);
  const { audio, ...pictures } = tracksOf(editor);
  const tune = audioClip('tune', { mediaId: 'song', at: 15, length: 5 });
  editor.timeline.updateTracks({ ...pictures, audio: [...audio, track('tunes', [tune])] });
  add('six', 15)(editor);
  expect(songOf(editor)).toBe('song 0-15,tune 15-20');
});

// The two overlap from 9 to 11. Only the later one ends with the film, at 15 and then at 18, while
// the first keeps its end at 11.
test('a song that another goes over into has no pause before that, however short it was for a while', () => {
  const editor = openFilm(60, { duration: seconds(11) });
  const { audio, ...pictures } = tracksOf(editor);
  const next = audioClip('next', {
    mediaId: 'song',
    at: 9,
    length: 11,
    trimEnd: seconds(40),
    fadeIn: seconds(2),
  });
  editor.timeline.updateTracks({ ...pictures, audio: [...audio, track('next', [next])] });
  remove('a')(editor);
  expect(songOf(editor)).toBe('song 0-11,next 9-15');
  add('x', 0)(editor);
  expect(songOf(editor)).toBe('song 0-11,next 9-18');
});

// The film is 20 s long before and after. The song moves with `b` from 5 to 0 and would end at 15,
// so it has to be drawn out though the film's end didn't move.
test('one that begins with the second picture still ends with the film when that comes first', () => {
  const editor = openFilm(60, { startTime: seconds(5), duration: seconds(15) });
  drag('a', 20)(editor);
  expect(songOf(editor)).toBe('song 0-20');
});

// The song is cut at 10 and 15, and its middle made quiet under the voice. When `d` goes, the loud
// last piece goes too. Once there is room behind the voice again, from 10 to 16, a loud piece must
// come back there instead of the quiet one being drawn out.
test('a song that is quiet under a talk is so no longer than that once it is drawn out', () => {
  const editor = openFilm();
  const { audio, ...pictures } = tracksOf(editor);
  const voice = audioClip('voice', { mediaId: 'voice', at: 10, length: 5 });
  editor.timeline.updateTracks({ ...pictures, audio: [...audio, track('voices', [voice])] });
  for (const at of [10, 15]) splitAll(at, 'songs')(editor);
  const updates = piecesAt(editor, 11, 'songs').map(piece => ({
    ...piece,
    patch: { params: { volume: -16 } },
  }));
  editor.timeline.updateElements({ updates });

  const listPieces = () =>
    tracksOf(editor).audio[0]?.elements.map(
      piece => `${inSeconds(piece.startTime)}-${inSeconds(elementEnd(piece))} ${elementVolumeDb(piece)}`,
    );
  remove('d')(editor);
  expect(listPieces()).toEqual(['0-10 0', '10-15 -16']);
  remove('a')(editor);
  expect(listPieces()).toEqual(['0-5 0', '5-10 -16']);
  add('six', 10)(editor);
  expect(listPieces()).toEqual(['0-5 0', '5-10 -16', '10-16 0']);
  trimTail('b', 0.5)(editor);
  expect(listPieces()).toEqual(['0-0.5 0', '0.5-5.5 -16', '5.5-11.5 0']);
  expect(tracksOf(editor).audio[0]?.elements.at(-1)).toMatchObject({ fadeOut: seconds(2) });
});
