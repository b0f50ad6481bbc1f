/*
 * Checks where songs, speeches and titles lie after pictures on the main track are added, deleted,
 * trimmed or dragged. Some songs have to play on untouched, others go with the shots they begin
 * with, and the tests differ in the overlaps, fades and cuts that tell these apart. Each test puts
 * speech values into a shared cache where it needs them, opens a cut, runs its edits in order and
 * compares spans or starts. Nothing here clears that cache, so a test has to set the values of its
 * own recordings before it edits.
 */
import {
  audioClip,
  imageClip,
  inRow,
  inSeconds,
  mediaAsset,
  seconds,
  spans,
  textClip,
  track,
  videoClip,
} from '@tests/builders/cut';
import {
  add,
  cutOut,
  drag,
  dragTogether,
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
import { sortElements } from '../../model/elements';
import { addMedia } from '../edits/addMedia';
import type { ElementInsertion } from '../edits/insertElement';

// The second piece lies over `c`, which goes from 10 to 5. If it went along it would begin at 7,
// amid the first piece, so both have to stay as one piece of music.
test('music that was split plays on when a shot is deleted', () => {
  const editor = openCut({
    main: inRow(videoClip, 5, 'a', 'b', 'c'),
    audio: [track('music', [audioClip('music', { length: 15 })])],
  });
  editor.timeline.splitElements({
    elements: [{ trackId: 'music', elementId: 'music' }],
    splitTime: seconds(12),
  });
  remove('a')(editor);
  expect(tracksOf(editor).audio.map(spans)).toEqual([['music 0-12', 'music 12-15']]);
});

test('music and a title that are laid first stay there while the shots are added', () => {
  const editor = openCut();
  // Hides the imported `add` within this test: it lays a sound or a title by automatic placement,
  // while there is no picture yet.
  const add = (element: ElementInsertion['element']) =>
    editor.timeline.insertElement({ element, placement: { mode: 'auto' } });
  add(audioClip('music', { length: 20 }));
  add(textClip('title', { length: 5 }));
  // The shots line up behind one another up to 20 s. Neither the music nor the title may be pushed
  // on by one that comes later.
  for (const id of ['a', 'b', 'c', 'd']) addMedia(editor, mediaAsset(id), 0);
  const { overlay, main, audio } = tracksOf(editor);
  expect([...overlay, main, ...audio].map(spans)).toEqual([
    ['title 0-5'],
    ['a 0-5', 'b 5-10', 'c 10-15', 'd 15-20'],
    ['music 0-20'],
  ]);
});

// The number in a row is where the first song begins; the others keep their distance to it, and
// the title is at 31 in each. Songs that overlap stay together as long as the picture they begin
// with does. The third one, after a pause, goes with its own shot: a new one of 3 s takes it from
// 82 to 85, and a swap of 10 s for 6 s from 92 to 88.
test.each<[string, number, string[], ...Edit[]]>([
  [
    'a shot is put before the first',
    0,
    ['first 0-33', 'second 30-60', 'third 85-105', 'title 34-36'],
    add('three', 0),
  ],
  [
    'a shot between them gets shorter',
    0,
    ['first 0-33', 'second 30-60', 'third 77-97', 'title 31-33'],
    trimTail('7', 5),
  ],
  [
    'the title before them gets shorter',
    10,
    ['first 5-38', 'second 35-65', 'third 87-107', 'title 26-28'],
    trimTail('0', 5),
  ],
  [
    'the shot with which they begin is exchanged',
    10,
    ['first 10-43', 'second 40-70', 'third 88-108', 'title 27-29'],
    remove('1'),
    add('six', 10),
  ],
  [
    'a new shot comes before another one that is then deleted',
    0,
    ['first 0-33', 'second 30-60', 'third 78-98', 'title 31-33'],
    add('six', 30),
    remove('3'),
  ],
])('songs that go over into one another stay so when %s', (_name, at, expected, ...edits) => {
  // No clip in this test names its recording, so this one value makes songs of all of them.
  waveformSummaryCache.speech.set('media:sound', -0.1);
  // The first two overlap by 3 s, from 30 to 33, and therefore need two tracks.
  const song = (id: string, from: number, length: number) => audioClip(id, { at: at + from, length });
  const editor = openCut({
    main: Array.from({ length: 12 }, (_, index) => videoClip(`${index}`, { at: index * 10, length: 10 })),
    overlay: [track('titles', [textClip('title', { at: 31, length: 2 })])],
    audio: [
      track('late', [song('second', 30, 30), song('third', 82, 20)]),
      track('early', [song('first', 0, 33)]),
    ],
  });
  for (const edit of edits) edit(editor);
  const { overlay, audio } = tracksOf(editor);
  // Songs and title are sorted as text, so the order of the tracks doesn't matter to the rows
  // above.
  expect([...audio, ...overlay].flatMap(spans).sort()).toEqual(expected);
});

/**
 * Changes only the length of a song, as a user does who trims its end. No picture is touched by
 * this.
 */
const trimSong =
  (elementId: string, length: number): Edit =>
  editor =>
    editor.timeline.updateElements({
      updates: [{ trackId: 'songs', elementId, patch: { duration: seconds(length) } }],
    });
// The number is by how much a song outlasts its chapter of three shots, or falls short of it. A
// new shot of 3 s takes the second song from 15 to 18 and leaves a pause behind the first. Without
// `b` the second chapter begins at 10, but its song has to wait until 15, and gets to 10 only when
// the first is trimmed to 10 s.
test.each<[string, number, string[], ...Edit[]]>([
  [
    'begins with it when the one before gets longer',
    0,
    ['one 0-15', 'three 33-48', 'two 18-33'],
    add('new', 5),
  ],
  ['stays with it when a logo is put in front', 0, ['one 3-18', 'three 33-48', 'two 18-33'], add('logo', 0)],
  [
    'goes with it when its shots are dragged to the front one by one',
    0,
    ['three 0-15', 'one 15-30', 'two 30-45'],
    drag('g', 0),
    drag('h', 5),
    drag('i', 10),
  ],
  [
    'waits for the one before until that is trimmed',
    0,
    ['one 0-10', 'three 25-40', 'two 10-25'],
    remove('b'),
    trimSong('one', 10),
  ],
  [
    'begins while the one before fades out, also when a shot of that is exchanged',
    2,
    ['one 0-17', 'three 30-47', 'two 15-32'],
    add('six', 5),
    remove('b'),
    trimTail('c', 4),
  ],
  [
    'begins with it, also when it ends earlier, and a shot of the one before is exchanged',
    -2,
    ['one 0-13', 'three 31-44', 'two 16-29'],
    remove('b'),
    add('six', 5),
  ],
])('the song of a chapter %s, also where all have the same', (_name, over, expected, ...edits) => {
  waveformSummaryCache.speech.set('media:sound', -0.1);
  // With 2 s over, a song lasts 17 s and fades out for the last two, in which the next one begins.
  // Those that end early have no recording left, the others 60 s more.
  const [length, fadeOut, trimEnd] = [15 + over, seconds(Math.max(0, over)), seconds(over < 0 ? 0 : 60)];
  const song = (id: string, at: number) => audioClip(id, { at, length, fadeOut, trimEnd });
  // The three are the same recording, so only their places can tell which song belongs to which
  // chapter. The second has its own track because it may overlap both others.
  const editor = openCut({
    main: inRow(videoClip, 5, ...'abcdefghi'),
    audio: [track('songs', [song('one', 0), song('three', 30)]), track('others', [song('two', 15)])],
  });
  for (const edit of edits) edit(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(expected);
});

// The first edit takes the second song from 14 to 17, and its overlap with the first is gone. It
// must still go with its chapter at the next edit, to 20, so that can't be read from the overlap
// alone.
test('a song that begins a second before its chapter, over the end of another one, goes with it at each edit', () => {
  for (const id of ['one', 'two']) waveformSummaryCache.speech.set(`media:${id}`, -0.1);
  const editor = openCut({
    main: inRow(videoClip, 5, ...'abcdef'),
    audio: [
      track('songs', [audioClip('one', { mediaId: 'one', length: 15 })]),
      track('others', [audioClip('two', { mediaId: 'two', at: 14, length: 16 })]),
    ],
  });
  for (const edit of [add('new', 5), add('newer', 5)]) edit(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['one 0-15', 'two 20-36']);
});

/**
 * Turns frames into seconds at 30 a second: two frames are 0.07 s, about as far as a click beside
 * a cut misses it.
 */
const frames = (number: number) => number / 30;
test.each<[string, string[], [from: number, to: number][], string[]]>([
  [
    'are cut off and laid at a click beside the cuts',
    ['one', 'two', 'three'],
    [
      [0, 15 + frames(2)],
      [15 + frames(2), 30 - frames(1)],
      [30 - frames(1), 45],
    ],
    ['one 0', 'two 18.07', 'three 32.97'],
  ],
  [
    'are the same one, with a little pause',
    ['one', 'one', 'one'],
    [
      [0, 15 - frames(2)],
      [15 + frames(2), 30 + frames(3)],
      [30 + frames(1), 45],
    ],
    ['one 0', 'one 18.07', 'one 33.03'],
  ],
  [
    'are laid well, but for one',
    ['one', 'two', 'three'],
    [
      [0, 15],
      [15.8, 30],
      [30 + frames(2), 45],
    ],
    ['one 0', 'two 18.8', 'three 33.07'],
  ],
  [
    'are whole ones, and reach some frames into the next chapter',
    ['one', 'two', 'three'],
    [
      [0, 15.3],
      [15 + frames(2), 30.2],
      [30 + frames(2), 45],
    ],
    ['one 0', 'two 18.07', 'three 33.07'],
  ],
  [
    'are whole ones that all end with their chapters, over the beginning of the next',
    ['one', 'two', 'three'],
    [
      [0, 15],
      [13, 30],
      [28, 45],
    ],
    ['one 0', 'two 16', 'three 31'],
  ],
  [
    'are whole ones that play on under the next chapter, and one is laid beside its cut',
    ['one', 'two', 'three'],
    [
      [0, 17],
      [15.3, 32],
      [30, 45],
    ],
    ['one 0', 'two 18.3', 'three 33'],
  ],
  [
    'are whole ones in a list, and one happens to begin beside a cut',
    ['one', 'two'],
    [
      [0, 20 + frames(3)],
      [20 + frames(3), 45],
    ],
    ['one 0', 'two 20.1'],
  ],
  [
    'are whole ones that go over into one another, and one happens to begin beside a cut',
    ['one', 'two'],
    [
      [0, 22],
      [20 + frames(3), 45],
    ],
    ['one 0', 'two 20.1'],
  ],
  [
    'are whole ones that go over into one another, and one happens to end at a cut',
    ['one', 'two'],
    [
      [0, 20],
      [18, 45],
    ],
    ['one 0', 'two 18'],
  ],
])('songs that %s, when a shot is added', (name, media, times, expected) => {
  // The title of a row is an input, too: with the word "whole" in it the songs end with their
  // recordings, otherwise 60 s of these are left. Rewording a title can thus change what is
  // tested.
  const trimEnd = name.includes('whole') ? 0 : seconds(60);
  for (const id of media) waveformSummaryCache.speech.set(`media:${id}`, -0.1);
  // The ids are numbers because one recording may be laid several times; what is compared is the
  // name.
  const songs = times.map(([at, to], index) =>
    audioClip(`${index}`, { name: media[index], mediaId: media[index], at, length: to - at, trimEnd }),
  );
  const editor = openCut({
    main: inRow(videoClip, 5, ...'abcdefghi'),
    audio: [
      track(
        'songs',
        songs.filter((_, at) => at !== 1),
      ),
      track('others', songs.slice(1, 2)),
    ],
  });
  add('new', 5)(editor);
  // The second song lies on another track, so all are put in order of time before they are
  // compared.
  const all = sortElements(tracksOf(editor).audio.flatMap(({ elements }) => elements));
  // Rounded to hundredths of a second, as frames make no round numbers: 18.0667 is compared as
  // 18.07.
  expect(all.map(song => `${song.name} ${Math.round((song.startTime / seconds(1)) * 100) / 100}`)).toEqual(
    expected,
  );
});

// Four overlaps with two offsets make eight cases, and each goes through three ways to edit. The
// overlap runs up to 2 s, and the starts lie either right on the cut or two frames behind it.
test.each([0.5, 1, 1.5, 2].flatMap(over => [0, 2].map(beside => ({ over, beside }))))(
  'whole songs that fade out under $over s of the next chapter, and begin $beside frames behind its cut, go with their pictures',
  ({ over, beside }) => {
    // The first song begins at 0 in any case, and only the later ones are laid beside their cuts.
    const starts = [0, 15, 30, 45].map(at => (at ? at + frames(beside) : at));
    const open = () =>
      openCut({
        main: inRow(videoClip, 5, ...'abcdefghijkl'),
        audio: starts.map((at, index) => {
          // Each song ends `over` seconds after its chapter, wherever it begins. With 0.5 s over
          // and two frames beside, the second runs from 15.07 to 30.5.
          const [id, length] = [`${index}`, 15 * (index + 1) + over - at];
          waveformSummaryCache.speech.set(`media:${id}`, -0.1);
          return track(id, [audioClip(id, { mediaId: id, at, length, fadeOut: seconds(over) })]);
        }),
      });
    // Without `b` the first chapter lasts 10 s. Its song has to be shortened to 10 s and the
    // overlap, or the next one would have to wait for its end.
    const trimFirst: Edit = editor =>
      editor.timeline.updateElements({
        updates: [{ trackId: '0', elementId: '0', patch: { duration: seconds(10 + over) } }],
      });
    // Each row begins with the seconds by which the later songs have to move: 3 for a new shot, 2
    // for one drawn out from 5 to 7, and -5 for one deleted.
    const edits: [number, ...Edit[]][] = [
      [3, add('new', 5)],
      [2, trimTail('b', 7)],
      [-5, remove('b'), trimFirst],
    ];
    for (const [by, ...steps] of edits) {
      // Every row starts from a new cut, because the expected starts are counted from the
      // untouched one.
      const editor = open();
      for (const edit of steps) edit(editor);
      const now = tracksOf(editor).audio.flatMap(({ elements }) =>
        elements.map(({ startTime }) => startTime),
      );
      // All later songs move by the same amount, so their offsets to the cuts and their overlaps
      // are kept to the frame.
      expect(now).toEqual(starts.map(at => seconds(at ? at + by : at)));
    }
  },
);

// The second sound counts as speech by its value in all rows, and overlaps the first by 2 s. Where
// it fades in over just these 2 s, amid a shot, it passes as a song and stays at 18. With a fade
// of 0.5 s it goes with its shot from 17 to 20. One that begins with a shot, at 20, goes with that
// in spite of its long fade.
test.each<[string, at: number, fadeIn: number, Edit, string]>([
  ['a song that sounds like speech', 18, 2, add('new', 5), 'two 18-46'],
  ['a speech', 17, 0.5, add('new', 5), 'two 20-48'],
  ['a speech that begins with its shot', 20, 2, remove('b'), 'two 15-43'],
])(
  'where %s fades in over the end of a song, and a shot comes or goes',
  (_name, at, fadeIn, edit, expected) => {
    waveformSummaryCache.speech.set('media:one', -0.1).set('media:two', 0.1);
    const [one, two] = [
      audioClip('one', { mediaId: 'one', length: at + 2 }),
      audioClip('two', { mediaId: 'two', at, length: 28, fadeIn: seconds(fadeIn) }),
    ];
    const editor = openCut({
      main: inRow(videoClip, 5, ...'abcdefghi'),
      audio: [track('songs', [one]), track('others', [two])],
    });
    // Whoever fades them has laid both before.
    const updates = [{ trackId: 'songs', elementId: 'one', patch: { fadeOut: seconds(2) } }];
    editor.timeline.updateElements({ updates });
    edit(editor);
    expect(tracksOf(editor).audio.flatMap(spans)).toEqual([`one 0-${at + 2}`, expected]);
  },
);

// The talk gets 5 s shorter, and the second song lies on its later piece. Going along would take
// it to 35, over the first one, so it stays at 40 and outlasts the pictures.
test('songs under a long talk stay joined when a pause is cut out of it', () => {
  waveformSummaryCache.speech.set('media:sound', -0.1);
  const songs = inRow(audioClip, 40, 'first', 'second');
  const editor = openCut({ main: [videoClip('talk', { length: 80 })], audio: [track('songs', songs)] });
  cutOut(10, 15, 'main')(editor);
  expect([tracksOf(editor).main, ...tracksOf(editor).audio].map(spans)).toEqual([
    ['talk 0-10', 'talk 10-75'],
    ['first 0-40', 'second 40-80'],
  ]);
});

test('songs play on where the next one begins just where a picture was only cut', () => {
  const names = ['first', 'second'];
  for (const id of names) waveformSummaryCache.speech.set(`media:${id}`, -0.1);
  const editor = openCut({
    assets: names.map(id => mediaAsset(id, { type: 'audio' })),
    main: [imageClip('beach', { length: 5 }), imageClip('kitchen', { at: 5, length: 61 })],
    audio: [
      track(
        'songs',
        inRow((id, place) => audioClip(id, { ...place, mediaId: id }), 45, ...names),
      ),
    ],
  });
  // The cut falls exactly where the second song begins, which looks like the start of a chapter.
  // But the same picture goes on behind it, so the new shot must not take the song along.
  editor.timeline.splitElements({ elements: [onMain('kitchen')], splitTime: seconds(45) });
  add('room', 5)(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['first 0-45', 'second 45-90']);
});

// Without half of `a` the shot under the second song begins at 15, but the first song lasts until
// 20. So the second waits there, and must still be at 20 after a third song was laid and a shot
// put in front.
test('a song that waited for the one before stays behind it once a third one is laid amid a shot, also when it is cut, and its beginning deleted', () => {
  for (const id of ['one', 'two', 'three']) waveformSummaryCache.speech.set(`media:${id}`, -0.1);
  waveformSummaryCache.speech.set('media:voice', 0.1);
  const song = (mediaId: string, at: number) =>
    audioClip(mediaId, { mediaId, at, length: 20, trimEnd: seconds(60) });
  const editor = openCut({
    main: inRow(videoClip, 10, ...'abcdef'),
    audio: [
      track('songs', [song('one', 0), song('two', 20)]),
      track('voice', [audioClip('voice', { mediaId: 'voice', at: 20, length: 4 })]),
    ],
  });
  // The voice is on the last track and has a single piece, so dropping the last span leaves the
  // songs.
  const songs = () => tracksOf(editor).audio.flatMap(spans).slice(0, -1);
  trimTail('a', 5)(editor);
  const placement = { mode: 'explicit', trackId: 'songs' } as const;
  // 43 s is amid a shot, so the songs no longer all begin with one. That must not make the second
  // one leave its place behind the first.
  editor.timeline.insertElement({ element: song('three', 43), placement });
  add('new', 0)(editor);
  const two = { trackId: 'songs', elementId: 'two' };
  editor.timeline.splitElements({ elements: [onMain('c'), two], splitTime: seconds(28) });
  expect(songs()).toEqual(['one 0-20', 'two 20-28', 'two 28-40', 'three 43-63']);
  // The piece on the left has kept the id, so this deletes 20 to 28. What is left stays at 28 and
  // doesn't move up into the hole.
  editor.timeline.deleteElements({ elements: [two] });
  expect(songs()).toEqual(['one 0-20', 'two 28-40', 'three 43-63']);
});

test('the song of each chapter goes with that also where all are cut out of one recording', () => {
  const names = ['first', 'second', 'third'];
  for (const id of names) waveformSummaryCache.speech.set(`media:${id}`, -0.1);
  // Each piece begins in the recording at twice its place in the film: the one at 15 starts at 30
  // s, while the one before it ended at 15 s. So there are real cuts between them although all are
  // of one take.
  const piece = (id: string, place: { at: number; length: number }) =>
    videoClip(id, { ...place, take: 'recording', trimStart: seconds(2 * place.at) });
  const editor = openCut({
    assets: names.map(id => mediaAsset(id, { type: 'audio' })),
    main: inRow(piece, 15, 'a', 'b', 'c', 'd', 'e', 'f'),
    audio: [
      track(
        'songs',
        inRow((id, place) => audioClip(id, { ...place, mediaId: id, trimEnd: seconds(40) }), 30, ...names),
      ),
    ],
  });
  // The new shot comes just where the second chapter begins. Its song has to go behind that, from
  // 30 to 33, instead of starting under the new shot.
  add('new', 30)(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['first 0-30', 'second 33-63', 'third 63-93']);
});

// The number is where the second song begins. At 20 this is within the dragged shots `d` to `f`,
// or before `g`, so neither group is a song's own chapter, and the songs stay under the film. At
// 15 the shots `d` to `i` are just what the second song lies on: it goes to 0, and the first comes
// behind its 30 s. Where shots are dropped amid another chapter first, the drag to the front must
// still bring their song along.
test.each<[string, second: number, string[], ...Edit[]]>([
  ['under all stay where they meet in it', 20, ['one 0-22', 'two 20-45'], dragTogether(0, 'd', 'e', 'f')],
  [
    'under all stay where one is heard before it, too',
    20,
    ['one 0-22', 'two 20-45'],
    dragTogether(0, 'g', 'h', 'i'),
  ],
  [
    'under all stay behind the title picture, too',
    20,
    ['one 3-25', 'two 23-48'],
    add('logo', 0),
    dragTogether(3, 'd', 'e', 'f'),
  ],
  ['of chapters go with these', 15, ['one 30-47', 'two 0-30'], dragTogether(0, 'd', 'e', 'f', 'g', 'h', 'i')],
  [
    'of chapters go with these, also once one has become shorter than its song',
    15,
    ['one 30-47', 'two 0-30'],
    remove('b'),
    dragTogether(0, 'd', 'e', 'f', 'g', 'h', 'i'),
  ],
  [
    'of chapters go with these, also where one was dropped amid another first',
    30,
    ['one 15-47', 'two 0-15'],
    dragTogether(5, 'g', 'h', 'i'),
    dragTogether(0, 'g', 'h', 'i'),
  ],
])('when a chapter is dragged to the front, two songs %s', (_name, second, expected, ...edits) => {
  for (const id of ['one', 'two']) waveformSummaryCache.speech.set(`media:${id}`, -0.1);
  const fadeOut = seconds(2);
  // The first song reaches 2 s into the second and fades out there, so they need two tracks, and
  // the overlap is there before any shot is dragged.
  const editor = openCut({
    main: inRow(videoClip, 5, ...'abcdefghi'),
    audio: [
      track('songs', [audioClip('one', { mediaId: 'one', length: second + 2, fadeOut })]),
      track('others', [audioClip('two', { mediaId: 'two', at: second, length: 45 - second })]),
    ],
  });
  for (const edit of edits) edit(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(expected);
});

/**
 * The second chapter is made of two shots and the song under them, moved as one selection.
 */
const chapter = ['c', 'd', 'second'].map(elementId => ({
  trackId: elementId === 'second' ? 'songs' : 'main',
  elementId,
}));
// The two ways have to come to the same result. When dragged, `d` is laid at 12 because `c` before
// it lasts 12 s, and the song gets a new track, as the first one still fills the beginning of the
// old one.
test.each<[string, Edit]>([
  [
    'dragged',
    editor =>
      editor.timeline.moveElements({
        moves: chapter.map(({ trackId, elementId }) => ({
          elementId,
          sourceTrackId: trackId,
          targetTrackId: elementId === 'second' ? 'others' : 'main',
          newStartTime: seconds(elementId === 'd' ? 12 : 0),
        })),
        createTracks: [{ id: 'others', type: 'audio', index: 2 }],
      }),
  ],
  [
    'cut out and pasted',
    editor => {
      // The selection is copied before it is deleted, since nothing would be there to copy
      // afterwards. Both steps are told that this is cutting out, and the paste at 0 puts shots
      // and song back together.
      editor.selection.setSelectedElements({ elements: chapter });
      editor.clipboard.copy({ isCutOut: true });
      editor.timeline.deleteElements({ elements: chapter, isCutOut: true });
      editor.clipboard.paste({ time: 0 });
    },
  ],
])(
  'where a chapter is %s to the front with its song, the other songs make way with their own',
  (_name, move) => {
    waveformSummaryCache.speech.set('media:sound', -0.1);
    // Each chapter has a shot of 12 s and one of 8 s, and thus is as long as its song of 20 s. So
    // the first song can take exactly the place that the second one leaves.
    const editor = openCut({
      assets: [mediaAsset('film'), mediaAsset('sound', { type: 'audio' })],
      main: ['a', 'b', 'c', 'd', 'e', 'f'].map((id, at) =>
        videoClip(id, { at: Math.floor(at / 2) * 20 + (at % 2) * 12, length: at % 2 ? 8 : 12 }),
      ),
      audio: [track('songs', inRow(audioClip, 20, 'first', 'second', 'third'))],
    });
    move(editor);
    // The songs may be on different tracks by now, so they are sorted by time. Both ways have to
    // give starts at 0, 20 and 40, without a hole or an overlap.
    expect(
      sortElements(tracksOf(editor).audio.flatMap(({ elements }) => elements)).map(
        ({ name, startTime }) => `${name} ${startTime / seconds(1)}`,
      ),
    ).toEqual(['second 0', 'first 20', 'third 40']);
  },
);

// The first song lies on `a` alone, which could make that shot look like its chapter. But the
// second begins at 18, amid the same shot, and goes on over the next ones. So all three keep their
// places with every edit, even when `a` and its 25 s are gone.
test.each<[string, Edit]>([
  ['is put in', add('new', 25)],
  ['is deleted', remove('a')],
  ['gets shorter', trimTail('a', 22)],
  ['is dragged to the front', drag('b', 0)],
])(
  'songs that follow each other play on where one is heard on a single long shot, and another one %s',
  (_name, edit) => {
    const fades = { fadeIn: seconds(2), fadeOut: seconds(2) };
    for (const id of ['one', 'two', 'three']) waveformSummaryCache.speech.set(`media:${id}`, -0.1);
    const song = (mediaId: string, at: number, length: number) =>
      audioClip(mediaId, { mediaId, at, length, trimEnd: seconds(30), ...fades });
    const editor = openCut({
      main: inRow(videoClip, 25, 'a', 'b', 'c', 'd'),
      audio: [
        track('odd', [song('one', 0, 18), song('three', 78, 20)]),
        track('even', [song('two', 18, 62)]),
      ],
    });
    edit(editor);
    expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['one 0-18', 'three 78-98', 'two 18-80']);
  },
);

// The second song begins at 20, just where the 1.5 s are cut out. Film and narration close up, so
// that the voice ends at 38.5, but the song must lose neither its beginning nor its place.
test('a song that begins with a slip stays where it is when that is cut out of film and narration', () => {
  waveformSummaryCache.speech.set('media:0', -0.1).set('media:20', -0.1).set('media:sound', 0.1);
  const songs = [0, 20].map(at => audioClip(`${at}`, { at, length: 20, mediaId: `${at}` }));
  const editor = openCut({
    main: inRow(videoClip, 30, 'a', 'b'),
    audio: [track('voice', [audioClip('voice', { length: 40 })]), track('songs', songs)],
  });
  cutOut(20, 21.5, 'main', 'voice')(editor);
  expect(tracksOf(editor).audio.map(spans)).toEqual([
    ['voice 0-20', 'voice 20-38.5'],
    ['0 0-20', '20 20-40'],
  ]);
});

// The talk begins half a second after the last picture. The cuts in the song lie on that picture's
// start, one frame before it, or at the talk's start, and in each case the quiet part has to
// follow the talk. The three speech values check that this doesn't depend on how much the song
// sounds like speech.
test.each([-0.1, 0.03, 0.1].flatMap(speech => [20, 20 - 1 / 30, 20.5].map(cut => ({ speech, cut }))))(
  'a song ($speech like speech) that was cut at $cut s and made quieter for a talk on the last picture stays one, and is quiet under that',
  ({ speech, cut }) => {
    waveformSummaryCache.speech.set('media:song', speech).set('media:talk', 0.1);
    const editor = openCut({
      assets: ['song', 'talk'].map(id => mediaAsset(id, { type: 'audio' })),
      main: [...inRow(imageClip, 5, ...'abcd'), imageClip('e', { at: 20, length: 8 })],
      audio: [
        track('songs', [audioClip('song', { mediaId: 'song', length: 28 })]),
        track('talks', [audioClip('talk', { mediaId: 'talk', at: 20.5, length: 4 })]),
      ],
    });
    splitAll(cut, 'songs')(editor);
    const patch = { params: { volume: -15 } };
    editor.timeline.updateElements({
      updates: piecesAt(editor, 25, 'songs').map(piece => ({ ...piece, patch })),
    });
    const heard = () => {
      const [songs, ...talks] = tracksOf(editor).audio;
      const pieces = sortElements(songs?.elements ?? []);
      // The song begins at 0 with its recording, so each piece must start in the film where it
      // starts in the recording. If a piece were moved instead of the cut between the two, the
      // music would jump there.
      expect(pieces.map(({ trimStart }) => trimStart)).toEqual(pieces.map(({ startTime }) => startTime));
      const quiet = pieces.find(piece => piece.params.volume === -15);
      // The distance of the cut from 20 is taken out, so that all three cuts share the expected
      // numbers: cut at 20.5, the quiet part begins at 15.5 after the first edit and is told as
      // 15.
      return [
        ...talks.flatMap(spans),
        `quiet from ${inSeconds((quiet?.startTime ?? 0) + seconds(20 - cut))}`,
      ];
    };
    // The picture that was put in is looked up by its name to get the id that `remove` needs.
    const removeThree: Edit = now =>
      remove(tracksOf(now).main.elements.find(({ name }) => name === 'three')?.id ?? '')(now);
    // The steps run on one editor. With `three` the quiet part would have to begin at 30, but the
    // song is only 28 s long. So it stays at 27 meanwhile, and has to fit the talk again once that
    // is back at 27.5.
    const steps: [Edit, string[]][] = [
      [remove('b'), ['talk 15.5-19.5', 'quiet from 15']],
      [add('six', 0), ['talk 21.5-25.5', 'quiet from 21']],
      [add('six', 5), ['talk 27.5-31.5', 'quiet from 27']],
      // Behind the end of the song, and back.
      [add('three', 5), ['talk 30.5-34.5', 'quiet from 27']],
      [removeThree, ['talk 27.5-31.5', 'quiet from 27']],
    ];
    for (const [edit, expected] of steps) {
      edit(editor);
      expect(heard()).toEqual(expected);
    }
  },
);

test('a song that was made a little quieter where a film speaks stays one when pictures before that are added or deleted', () => {
  waveformSummaryCache.speech.set('media:song', 0.03).set('media:film', 0.1);
  const editor = openCut({
    assets: [mediaAsset('song', { type: 'audio' }), mediaAsset('film')],
    main: [...inRow(imageClip, 5, 'a', 'b', 'c'), videoClip('thanks', { at: 15, length: 8 })],
    audio: [track('songs', [audioClip('song', { mediaId: 'song', length: 23 })])],
  });
  splitAll(15, 'songs')(editor);
  const patch = { params: { volume: -8 } };
  editor.timeline.updateElements({
    updates: piecesAt(editor, 16, 'songs').map(piece => ({ ...piece, patch })),
  });
  // Before the edits there are two pieces, and three after them. The quiet one keeps the 8 s of
  // the film that speaks, and goes with it to 10 and then 13. What is left of the song's 23 s
  // plays on behind it as a piece of its own.
  const heard = () => tracksOf(editor).audio.flatMap(spans);
  remove('b')(editor);
  expect(heard()).toEqual(['song 0-10', 'song 10-18', 'song 18-23']);
  add('three', 5)(editor);
  expect(heard()).toEqual(['song 0-13', 'song 13-21', 'song 21-23']);
});

// The new picture of 6 s takes the talks from 6 to 12 and from 21 to 27. The songs lie under them
// on the same pictures, but neither may go along or get a pause between them.
test.each([-0.1, 0.03])('two songs (%s like speech) under talks play on when a picture is added', speech => {
  waveformSummaryCache.speech.set('media:song', speech).set('media:talk', 0.1);
  const editor = openCut({
    main: inRow(imageClip, 5, 'a', 'b', 'c', 'd', 'e', 'f'),
    audio: [
      track('songs', [
        audioClip('one', { mediaId: 'song', length: 12 }),
        audioClip('two', { mediaId: 'song', at: 12, length: 18 }),
      ]),
      track(
        'talks',
        [6, 21].map(at => audioClip(`talk ${at}`, { mediaId: 'talk', at, length: 3 })),
      ),
    ],
  });
  add('six', 5)(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual([
    'one 0-12',
    'two 12-30',
    'talk 6 12-15',
    'talk 21 27-30',
  ]);
});

// For a while no words lie over the song, and a picture is trimmed just then. The song must not be
// taken for a narration because of that: at the end the new words go with their picture from 1 to
// 4, and the song still begins at 0.
test('a quiet song under the whole film still begins with it once its sentences were exchanged, also when it sounds like speech', () => {
  waveformSummaryCache.speech.set('media:song', 0.03).set('media:words', 0.1);
  const words = (id: string) => audioClip(id, { at: 1, length: 3, mediaId: 'words' });
  const editor = openCut({
    assets: ['song', 'words'].map(id => mediaAsset(id, { type: 'audio' })),
    main: inRow(imageClip, 5, 'a', 'b', 'c'),
    audio: [
      track('voice', [words('old')]),
      track('music', [audioClip('song', { length: 15, mediaId: 'song', params: { volume: -18 } })]),
    ],
  });
  editor.timeline.deleteElements({ elements: [{ trackId: 'voice', elementId: 'old' }] });
  trimTail('a', 6)(editor);
  editor.timeline.insertElement({ element: words('new'), placement: { mode: 'auto' } });
  add('three', 0)(editor);
  expect(tracksOf(editor).audio.flatMap(spans).sort()).toEqual(['new 4-7', 'song 0-15']);
});

// The value is lower than the 0.03 that songs get in other tests, and the sound lies under the
// whole film as a song would. It still has to go with its first picture, from 0 to 3, as narration
// belongs to what is shown.
test('a narration under the whole film goes along with its first picture, also when it was recorded quietly', () => {
  waveformSummaryCache.speech.set('media:talk', 0.008);
  const editor = openCut({
    assets: [mediaAsset('talk', { type: 'audio' })],
    main: inRow(imageClip, 5, 'a', 'b', 'c'),
    audio: [track('voice', [audioClip('talk', { length: 15, mediaId: 'talk' })])],
  });
  add('three', 0)(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['talk 3-18']);
});
