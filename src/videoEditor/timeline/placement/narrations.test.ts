/*
 * Checks where the pieces of a narration, and the captions over it, end up once the pictures on
 * the main track are cut, trimmed, dragged, added or deleted. A test builds a small cut with
 * `openCut`, applies edits to the returned editor and reads the tracks back as spans such as
 * 'voice 3-5.6', in seconds. Edits are functions of the editor, so a table can hold them and a
 * loop can run them; since each works on what the one before it left, their order belongs to the
 * case. The speech cache lives outside the editor, so values for the sounds are put there before
 * the edits run.
 */
import {
  audioClip,
  captionsAt,
  imageClip,
  inRow,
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
  splitAll,
  trimTail,
} from '@tests/builders/mainEdits';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { expect, test } from 'vitest';
import { waveformSummaryCache } from '../../media/waveform/waveformSummaryCache';
import { sortElements } from '../../model/elements';

// The film is 0-8 and the images follow at 8 and 13. The voice begins 0.6 s into the film, and
// that offset has to survive both edits.
test('a narration of which a sentence was cut out with its pictures closes up, and stays with its film when others are dragged in front of that', () => {
  const editor = openCut({
    main: [
      videoClip('film', { length: 8 }),
      ...['a', 'b'].map((id, at) => imageClip(id, { at: 8 + at * 5, length: 5 })),
    ],
    audio: [track('voice', [audioClip('voice', { at: 0.6, length: 7 })])],
  });
  // Taking 2 s out of film and voice leaves 5 s of voice in two pieces that touch at 3. The images
  // are 10 s long together, so putting them in front must shift both pieces by exactly 10, from
  // 0.6 to 10.6 and from 3 to 13.
  cutOut(3, 5)(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['voice 0.6-3', 'voice 3-5.6']);
  dragTogether(0, 'a', 'b')(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['voice 10.6-13', 'voice 13-15.6']);
});

test("a file's caption goes with the sentence that is cut out together with its picture", () => {
  // The key is `media:` and the id of the media. A value above zero stands for sound that is like
  // speech; the songs further down get one below zero. The cache is shared between tests, so a
  // test that depends on a value sets it itself.
  waveformSummaryCache.speech.set('media:sound', 0.1);
  const caption = (index: number, at: number) =>
    textClip(`${index}`, { name: `Caption ${index}`, at, length: 1.8, isFromFile: true });
  // Caption 2 is seen from 5.1 to 6.9, wholly inside the cut from 5 to 7, so it goes. Caption 3
  // begins at 7.2, behind the cut, and comes forward by the 2 s to 5.2.
  const editor = openCut({
    assets: [mediaAsset('sound', { type: 'audio' })],
    main: [imageClip('photo', { length: 20 })],
    overlay: [track('captions', [caption(1, 1), caption(2, 5.1), caption(3, 7.2)])],
    audio: [track('voice', [audioClip('voice', { length: 18 })])],
  });
  cutOut(5, 7)(editor);
  expect(tracksOf(editor).overlay.flatMap(spans)).toEqual(['Caption 1 1-2.8', 'Caption 3 5.2-7']);
});

test.each([
  ['in the pause behind it', 4.9, 6.67, ['Caption 1 1-3', 'Caption 3 5.23-7.23']],
  ['in the pauses on both sides', 5.1, 6.8, ['Caption 1 1-3', 'Caption 3 5.3-7.3']],
  ['amid its words', 5, 6.4, ['Caption 1 1-3', 'Caption 2 5-5.6', 'Caption 3 5.6-7.6']],
])('what a sentence that is cut out %s leaves of its recognised caption', (_where, from, to, expected) => {
  waveformSummaryCache.speech.set('media:sound', 0.1);
  const editor = openCut({
    assets: [mediaAsset('sound', { type: 'audio' })],
    main: [imageClip('photo', { length: 20 })],
    overlay: [track('captions', captionsAt([1, 2], [5, 2], [7, 2]))],
    audio: [track('voice', [audioClip('voice', { length: 18 })])],
  });
  // Captions may be spread over several overlay tracks, so they are gathered and sorted by time
  // first. `shown` then puts them into one track, as `spans` reads a whole track.
  const captions = () => sortElements(tracksOf(editor).overlay.flatMap(({ elements }) => elements));
  const shown = () => spans(track('captions', captions()));
  cutOut(from, to)(editor);
  expect(shown()).toEqual(expected);
  // The piece behind the cut is deleted, and the first piece, which has kept the id `voice`, is
  // drawn out to 7 s. Its `trimEnd` has to go along with that: 7 s heard and 11 s trimmed make up
  // the 18 s of the sound.
  editor.timeline.deleteElements({ elements: piecesAt(editor, 8, 'voice') });
  editor.timeline.updateElements({
    updates: [
      { trackId: 'voice', elementId: 'voice', patch: { duration: seconds(7), trimEnd: seconds(11) } },
    ],
  });
  // With the words up to 7 audible again, the caption must be back at its full 5-7, also where the
  // cut had removed or shortened it.
  expect(shown()).toContain('Caption 2 5-7');
  // One step back for each of the three edits: the update, the deletion and the cut. What happens
  // to the captions must be undone with the edit that caused it, or a different number of steps
  // would be needed.
  for (let step = 0; step < 3; step++) editor.command.undo();
  expect(shown()).toEqual(['Caption 1 1-3', 'Caption 2 5-7', 'Caption 3 7-9']);
});

/**
 * Three pieces of 5 s whose place on the timeline equals their place in the recording, so they
 * join without a gap exactly where the 5 s shots change.
 */
const atCuts = [0, 5, 10].map((at): [number, number, number] => [at, at, at + 5]);

// A piece is given as its place on the timeline and the range of the recording it plays. [3, 3.5,
// 14] is heard from 3 to 13.5, and the 0.5 s before it was cut out. Pieces are named by their
// position from 1, so 'expected' also tells which of them comes first after the edits.
test.each<[string, string[], [at: number, from: number, to: number][], ...Edit[]]>([
  [
    'a pause was cut out of it, and a shot is fitted to its words',
    ['1 0-3', '2 3-13.5'],
    [
      [0, 0, 3],
      [3, 3.5, 14],
    ],
    trimTail('a', 3),
    trimTail('a', 7),
  ],
  [
    'a pause was cut out of it, and the shot on which it begins is moved away from the others',
    ['1 0-2', '2 2-12.5'],
    [
      [5, 0, 2],
      [7, 2.5, 13],
    ],
    drag('b', 0),
  ],
  [
    'it was cut where the shots change, and one of these is moved',
    ['2 0-5', '1 5-10', '3 10-15'],
    atCuts,
    drag('b', 0),
  ],
  [
    'it was cut there, the rest closed up behind a mistake, and a shot is moved',
    ['4 0-5', '1 5-10', '2 10-12', '3 12-13.5'],
    [
      [0, 0, 5],
      [5, 5, 7],
      [7, 8.5, 10],
      [8.5, 10, 15],
    ],
    drag('c', 0),
  ],
  [
    'it was cut there, and a shot is deleted with its sentence',
    ['1 0-5', '3 5-10'],
    atCuts,
    ({ timeline }) =>
      timeline.deleteElements({ elements: [onMain('b'), { trackId: 'voice', elementId: '2' }] }),
  ],
  [
    'its sentences were laid on different shots, and these are fitted to them',
    ['1 0-4', '2 7-11', '3 11-15'],
    [
      [0, 0, 4],
      [5, 4, 8],
      [10, 8, 12],
    ],
    trimTail('a', 4),
    trimTail('b', 4),
    trimTail('a', 7),
  ],
  [
    'a mistake was cut out of each part, one is heard over two shots, and the one before these is moved',
    ['2 0-10', '3 10-15', '1 15-20'],
    [
      [0, 0, 5],
      [5, 5.5, 15.5],
      [15, 16, 21],
    ],
    drag('a', 99),
  ],
])('where a narration is heard when %s', (_name, expected, pieces, ...edits) => {
  waveformSummaryCache.speech.set('media:sound', 0.1);
  // The pieces are built as if they had already been cut: `trimStart` says where in the recording
  // a piece begins, and the common `take` marks them as parts of one narration.
  const voice = pieces.map(([at, from, to], index) =>
    audioClip(`${index + 1}`, { at, length: to - from, trimStart: seconds(from), take: 'narration' }),
  );
  // The shots a to d fill 0-20. In the case with the mistake closed up, piece 4 is at 8.5-13.5 and
  // so begins on b, but 3.5 of its 5 s lie over c. It has to go to the front with c, while the
  // others give way by 5 s.
  const editor = openCut({
    main: inRow(imageClip, 5, 'a', 'b', 'c', 'd'),
    audio: [track('voice', voice)],
  });
  for (const edit of edits) edit(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(expected);
});

// The second value of `trimTail` is the new length of a shot. With the room at 10 s and the lounge
// at 8.3 s, the breakfast begins at 18.3, just where the voice was split. Its 10.5 s then come to
// the front, and the voice of room and lounge follows at 10.5-28.8.
test.each<[string, string[], ...Edit[]]>([
  [
    'exactly',
    ['voice 0-10.5', 'voice 10.5-28.8', 'voice 28.8-40.8'],
    splitAll(18.3, 'voice'),
    splitAll(28.8, 'voice'),
    trimTail('lounge', 8.3),
  ],
  [
    'a little late',
    ['voice 0-10.5', 'voice 10.5-28.8', 'voice 28.8-40.8'],
    splitAll(18.3, 'voice'),
    splitAll(28.8, 'voice'),
    trimTail('lounge', 8.5),
  ],
  [
    'with pauses between its parts',
    ['voice 0-9.5', 'voice 10.5-27.8', 'voice 28.8-40.8'],
    cutOut(17.3, 18.3, 'voice'),
    cutOut(27.8, 28.8, 'voice'),
    trimTail('lounge', 8.3),
  ],
])(
  'a narration that was cut before its pictures were fitted to it, %s, goes with these when one is moved',
  (_name, expected, ...edits) => {
    waveformSummaryCache.speech.set('media:sound', 0.1);
    const editor = openCut({
      assets: [mediaAsset('sound', { type: 'audio' })],
      main: [
        ...inRow(imageClip, 5, 'room', 'lounge'),
        imageClip('breakfast', { at: 10, length: 15 }),
        imageClip('walk', { at: 25, length: 12 }),
      ],
      audio: [track('voice', [audioClip('voice', { length: 40.8 })])],
    });
    // The order matters: the voice is split while the later shots still lie elsewhere, and only
    // the trims bring them under their words. With a lounge of 8.5 s the pictures are 0.2 s late,
    // and the result must still be the same as with an exact fit.
    for (const edit of [trimTail('room', 10), ...edits, trimTail('breakfast', 10.5), drag('breakfast', 0)])
      edit(editor);
    expect(tracksOf(editor).audio.flatMap(spans)).toEqual(expected);
  },
);

// The cough at 14.8-15.3 lies around the change of shots at 15, so the rest of the voice is over d
// alone. It must not be taken for the sentence of d: in both cases the two pieces keep their
// places and the gap of 0.5 s.
test.each([
  ['drawn out', trimTail('a', 8)],
  ['moved', drag('d', 0)],
])(
  'a narration goes on behind a cough that was cut out near a change of shots when one is %s',
  (_name, edit) => {
    waveformSummaryCache.speech.set('media:sound', 0.1);
    const editor = openCut({
      assets: [mediaAsset('sound', { type: 'audio' })],
      main: inRow(imageClip, 5, 'a', 'b', 'c', 'd'),
      audio: [track('voice', [audioClip('voice', { length: 19 })])],
    });
    for (const step of [cutOut(14.8, 15.3, 'voice'), edit]) step(editor);
    expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['voice 0-14.8', 'voice 15.3-19']);
  },
);

test('the rest of a narration behind a sentence that was spoken anew stays with its pictures when that goes with another', () => {
  waveformSummaryCache.speech.set('media:sound', 0.1);
  const piece = (id: string, at: number, length: number) =>
    audioClip(id, { at, length, trimStart: seconds(at), take: 'narration' });
  const editor = openCut({
    assets: [mediaAsset('sound', { type: 'audio' })],
    main: inRow(imageClip, 10, 'a', 'b', 'c', 'd'),
    audio: [
      track('voice', [
        piece('1', 0, 10),
        piece('2', 10.8, 5),
        audioClip('new', { at: 15.9, length: 4.1 }),
        piece('3', 20, 18),
      ]),
    ],
  });
  drag('b', 0)(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['2 0.8-5.8', 'new 5.9-10', '1 10-20', '3 20-38']);
});

test.each([
  ['before', 'picture', 'sentence'],
  ['after', 'sentence', 'picture'],
])(
  'a narration that is cut where the shots change stays with them when one is deleted %s its sentence',
  (_name, ...order) => {
    waveformSummaryCache.speech.set('media:sound', 0.1);
    const editor = openCut({
      assets: [mediaAsset('sound', { type: 'audio' })],
      main: inRow(imageClip, 5, 'a', 'b', 'c', 'd'),
      audio: [track('voice', [audioClip('voice', { length: 19.5 })])],
    });
    for (const at of [5, 10, 15]) splitAll(at, 'voice')(editor);
    // The ids are looked up before either deletion. Once the picture is gone, time 7 may show
    // another piece, so looking it up later could delete the wrong sentence.
    const elements = { picture: [onMain('b')], sentence: piecesAt(editor, 7, 'voice') };
    for (const name of order)
      editor.timeline.deleteElements({ elements: elements[name as keyof typeof elements] });
    // Both orders must end alike: 5 s are gone, so the piece from 10 begins at 5 and the last one,
    // 4.5 s long, ends at 14.5.
    expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['voice 0-5', 'voice 5-10', 'voice 10-14.5']);
  },
);

// The new shot is 3 s long. At 13 it comes right between the halves of b, so the rest of the voice
// moves from 13 to 16. At 20 it comes behind the second half, where the rest of the voice already
// runs, and that must neither move nor be parted.
test.each([
  ['makes room for a new one between its halves', 13, 'voice 16-32'],
  ['stays with it when a new one comes behind it', 20, 'voice 13-29'],
])('the rest of a narration that was cut together with a picture %s', (_name, at, expected) => {
  waveformSummaryCache.speech.set('media:sound', 0.1);
  const editor = openCut({
    main: inRow(imageClip, 10, 'a', 'b', 'c'),
    audio: [track('voice', [audioClip('voice', { length: 29 })])],
  });
  for (const edit of [splitAll(13), add('new', at)]) edit(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['voice 0-13', expected]);
});

test.each([
  ['a picture', inRow(imageClip, 10, 'a', 'b', 'c')],
  ['the film of who speaks', [videoClip('take', { length: 30 })]],
])('the rest of a narration closes up behind each slip that is cut out together with %s', (_name, main) => {
  waveformSummaryCache.speech.set('media:sound', 0.1);
  const editor = openCut({ main, audio: [track('voice', [audioClip('voice', { length: 29 })])] });
  // The times of a slip count on the timeline as the earlier cuts have left it. The slips last
  // 0.5, 1.5 and 1.2 s, together 3.2 s, so the 29 s of voice end at 25.8.
  for (const slip of [cutOut(6, 6.5), cutOut(11, 12.5), cutOut(14, 15.2)]) slip(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual([
    'voice 0-6',
    'voice 6-11',
    'voice 11-14',
    'voice 14-25.8',
  ]);
  // The new shot of 3 s goes into the first seam. The three pieces behind it must move by the same
  // 3 s and stay joined, and only the gap at 6-9 opens.
  add('new', 6)(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual([
    'voice 0-6',
    'voice 9-14',
    'voice 14-17',
    'voice 17-28.8',
  ]);
});

// The first slip takes 0.2 s from the end of a and 0.3 s from the beginning of b, so no single
// picture holds it. The second lies within a, but its picture is deleted before its sound.
test.each([
  ['lies over a change of pictures', [9.8, 10.3], ['a 0-9.8', 'b 9.8-19.5'], 'voice 9.8-19'],
  ['is cut out of the picture first', [4, 4.5], ['a 0-4', 'a 4-9.5', 'b 9.5-19.5'], 'voice 4-19'],
])('the rest of a narration also closes up behind a short slip that %s', (_name, slip, pictures, rest) => {
  waveformSummaryCache.speech.set('media:sound', 0.1);
  const editor = openCut({
    main: inRow(imageClip, 10, 'a', 'b'),
    audio: [track('voice', [audioClip('voice', { length: 19.5 })])],
  });
  const [from = 0, to = 0] = slip;
  for (const at of slip) splitAll(at)(editor);
  // Takes the pieces that begin within the slip, in one list for each track with the main track
  // first. The end is left out, as the piece that begins there is the rest that has to stay.
  const pieces = [tracksOf(editor).main, ...tracksOf(editor).audio].map(({ id, elements }) =>
    elements
      .filter(piece => piece.startTime >= seconds(from) && piece.startTime < seconds(to))
      .map(piece => ({ trackId: id, elementId: piece.id })),
  );
  // The slip at 4 is deleted track by track, so for a moment the picture has closed up and the
  // sound hasn't. The other one goes in a single deletion.
  for (const elements of from === 4 ? pieces : [pieces.flat()]) editor.timeline.deleteElements({ elements });
  expect(spans(tracksOf(editor).main)).toEqual(pictures);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual([`voice 0-${from}`, rest]);
});

test.each([
  ['pictures', 'a song', inRow(imageClip, 10, 'a', 'b', 'c'), -0.1, [0, 32]],
  ['pictures', 'a soft one that sounds like speech', inRow(imageClip, 10, 'a', 'b', 'c'), 0.1, [0, 32]],
  ['the film of who speaks', 'one of two songs', [videoClip('take', { length: 30 })], -0.1, [0, 18, 32]],
])(
  'the rest of a narration over %s closes up behind slips also where %s was cut along, and that plays on',
  (_film, _music, main, speech, [start = 0, ...ends]) => {
    waveformSummaryCache.speech.set('media:sound', 0.1).set('media:song', speech);
    // The ends become songs in a row, each beginning where the one before it ends. [0, 18, 32]
    // gives songs at 0-18 and 18-32.
    const songs = ends.map((end, index) => {
      const at = ends[index - 1] ?? start;
      return audioClip(`${at}`, {
        name: 'song',
        at,
        length: end - at,
        mediaId: 'song',
        params: { volume: -15 },
      });
    });
    const editor = openCut({
      main,
      audio: [track('voice', [audioClip('voice', { length: 29 })]), track('songs', songs)],
    });
    const slips = [
      [4, 4.4],
      [12, 13.5],
      [22, 26],
    ] as const;
    for (const slip of slips) {
      for (const at of slip) splitAll(at)(editor);
      // The split goes through the song too, but only picture and voice are deleted. The song
      // keeps its piece and must play on without a gap.
      editor.timeline.deleteElements({ elements: piecesAt(editor, slip[0], 'main', 'voice') });
    }
    // The song should be parted at the edges of the slips and nowhere else than at its own ends,
    // still reaching 32. The voice loses 0.4 + 1.5 + 4 = 5.9 s of its 29 and ends at 23.1.
    const cuts = [...slips.flat(), start, ...ends].sort((a, b) => a - b);
    expect(tracksOf(editor).audio.map(spans)).toEqual([
      ['voice 0-4', 'voice 4-12', 'voice 12-22', 'voice 22-23.1'],
      cuts.slice(1).map((to, index) => `song ${cuts[index]}-${to}`),
    ]);
  },
);

// Before the drags, a and c stand at 20-31 and the voice at 20-26.6 and 26.6-30.8. The other films
// last 35 s, so at the end the voice begins at 35, and at the front at 0. Dragging a and c one by
// one parts them for a moment, and the voice must still come out whole.
test.each([
  ['to the end', 'ijkac', 'voice 35-41.6', 'voice 41.6-45.8', [99, ['a', 'c']]],
  ['to the front', 'acijk', 'voice 0-6.6', 'voice 6.6-10.8', [0, ['a', 'c']]],
  ['to the end one by one', 'ijkac', 'voice 35-41.6', 'voice 41.6-45.8', [99, ['a']], [99, ['c']]],
] as [string, string, string, string, ...[at: number, names: string[]][]][])(
  'a narration from which a slip was cut together with a picture goes whole with the others, when that is deleted and they are dragged %s',
  (_name, film, first, second, ...drags) => {
    waveformSummaryCache.speech.set('media:sound', 0.1);
    const editor = openCut({
      assets: [mediaAsset('sound', { type: 'audio' })],
      main: [
        ...inRow(videoClip, 10, 'i', 'j'),
        ...['a', 'b', 'c'].map((id, at) => imageClip(id, { at: 20 + at * 5, length: 5 })),
        videoClip('k', { at: 35, length: 15 }),
      ],
      audio: [track('voice', [audioClip('voice', { at: 20, length: 11.8 })])],
    });
    cutOut(26.6, 27.6)(editor);
    // The cut has split b into pieces with ids of their own, so they are found by name, which both
    // have kept.
    const deleted = tracksOf(editor).main.elements.filter(({ name }) => name === 'b');
    editor.timeline.deleteElements({ elements: deleted.map(({ id }) => onMain(id)) });
    trimTail('c', 6)(editor);
    for (const [at, names] of drags) dragTogether(at, ...names)(editor);
    const { main, audio } = tracksOf(editor);
    expect(sortElements(main.elements).map(({ name }) => name)).toEqual([...film]);
    expect(audio.flatMap(spans)).toEqual([first, second]);
  },
);

test('the parts of a narration go with their pictures when these change places, also again after a slip was cut out of one that waits', () => {
  waveformSummaryCache.speech.set('media:sound', 0.1);
  const editor = openCut({
    assets: [mediaAsset('sound', { type: 'audio' })],
    main: [
      imageClip('start', { length: 22 }),
      ...['a', 'b'].map((id, at) => imageClip(id, { at: 22 + at * 9, length: 9 })),
      ...['c', 'd'].map((id, at) => imageClip(id, { at: 40 + at * 10, length: 10 })),
      imageClip('end', { at: 60, length: 30 }),
    ],
    audio: [track('voice', [audioClip('voice', { length: 74 })])],
  });
  // Pairs where a piece begins in the recording with where it is heard, in seconds. Spans alone
  // wouldn't do, as the pieces share the name `voice`.
  const heard = () => {
    const pieces = sortElements(tracksOf(editor).audio.flatMap(({ elements }) => elements));
    return pieces.map(({ trimStart, startTime }) => [trimStart, startTime].map(time => time / seconds(1)));
  };
  for (const at of [21.3, 40.9, 60.1]) splitAll(at, 'voice')(editor);
  // c and d come from 40 to 22, and the piece from 40.9 keeps its 0.9 s behind c. It lasts until
  // 42.1, so the piece from 21.3, which would be due at 41.3, has to wait for it, and the last one
  // is pushed to 61.7 in turn.
  dragTogether(22, 'c', 'd')(editor);
  expect(heard()).toEqual([
    [0, 0],
    [40.9, 22.9],
    [21.3, 42.1],
    [60.1, 61.7],
  ]);
  // The slip is in the waiting piece: 49 is 6.9 s behind its beginning at 42.1, so 28.2-29.9 of
  // the recording goes. Once the pictures are back in their old order, each piece must be heard at
  // its own time in the recording again, so the delay of 0.8 s mustn't stick.
  cutOut(49, 50.7, 'voice')(editor);
  dragTogether(22, 'a', 'b')(editor);
  expect(heard()).toEqual([0, 21.3, 29.9, 40.9, 60.1].map(at => [at, at]));
});

test.each<[string, number, ...tracks: string[][]]>([
  ['together with its picture', 3, ['main', 'talks']],
  ['after its picture', 3, ['main'], ['talks']],
  ['before its picture', 3, ['talks'], ['main']],
  ['not at all', 0],
])(
  'a speech that waits for another stays in one where a slip in it is deleted %s, also once it waits no more',
  (_name, slip, ...deletions) => {
    for (const id of ['first', 'voice', 'next']) waveformSummaryCache.speech.set(`media:${id}`, 0.1);
    const speech = (id: string, at: number, length: number) => audioClip(id, { mediaId: id, at, length });
    const editor = openCut({
      main: inRow(imageClip, 7, 'a', 'b', 'c'),
      audio: [track('talks', [speech('first', 0, 5), speech('voice', 7, 6.5), speech('next', 14, 4)])],
    });
    // Shortening a to 3.5 s brings b to 3.5, but the first speech lasts until 5. The voice waits
    // until then and is heard at 5-11.5, and the next speech, due at 10.5 with c, waits for the
    // voice until 11.5.
    trimTail('a', 3.5)(editor);
    for (const at of [7, 10]) splitAll(at)(editor);
    const pieces = piecesAt(editor, 8);
    for (const tracks of deletions)
      editor.timeline.deleteElements({ elements: pieces.filter(({ trackId }) => tracks.includes(trackId)) });
    const voice = slip ? ['voice 5-7', 'voice 7-8.5'] : ['voice 5-7', 'voice 7-10', 'voice 10-11.5'];
    const heard = () => tracksOf(editor).audio.flatMap(spans).slice(1);
    // A deleted slip of 3 s closes up wherever its picture went first or last, so the next speech
    // comes from 11.5 to 8.5. Without a deletion it stays at 11.5.
    expect(heard()).toEqual([...voice, `next ${11.5 - slip}-${15.5 - slip}`]);
    // Now b begins at 5, just where the voice already is, so nothing waits for the first speech
    // any more. The voice stays, and the next one begins with c again, at 12, or at 9 without the
    // slip.
    trimTail('a', 5)(editor);
    expect(heard()).toEqual([...voice, `next ${12 - slip}-${16 - slip}`]);
  },
);

// A change of volume must not make a sentence pass for something other than narration. Sentence 2
// gives way by 5 s for c and by 3 s for the new shot, from 5 to 13, just as sentence 1 goes from 0
// to 8.
test.each([-4, -10, -15])(
  'a sentence that was made quieter by %s dB, and the others, still go with their pictures',
  volume => {
    waveformSummaryCache.speech.set('media:sound', 0.1);
    const sentences = inRow(audioClip, 5, '1', '2', '3', '4').map(sentence => ({
      ...sentence,
      trimStart: sentence.startTime,
      take: 'narration',
    }));
    const editor = openCut({
      main: inRow(imageClip, 5, 'a', 'b', 'c', 'd'),
      audio: [track('voice', sentences)],
    });
    editor.timeline.updateElements({
      updates: [{ trackId: 'voice', elementId: '2', patch: { params: { volume } } }],
    });
    drag('c', 0)(editor);
    add('three', 5)(editor);
    expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['3 0-5', '1 8-13', '2 13-18', '4 18-23']);
  },
);

test.each<[string, string[], ...Edit[]]>([
  ['where the pictures change', ['voice 0-5', 'voice 5-25'], splitAll(5, 'voice')],
  ['a little before that', ['voice 0-4.8', 'voice 4.8-25'], splitAll(4.8, 'voice')],
  [
    'at two places',
    ['voice 0-5.2', 'voice 5.2-12', 'voice 12-25'],
    splitAll(5.2, 'voice'),
    splitAll(12, 'voice'),
  ],
  ['around a deleted sentence', ['voice 0-6', 'voice 8-25'], cutOut(6, 8, 'voice')],
])(
  'a narration that was cut %s stays whole while the pictures of a part are parted',
  (_where, whole, ...cuts) => {
    waveformSummaryCache.speech.set('media:sound', 0.1);
    const editor = openCut({
      assets: [mediaAsset('sound', { type: 'audio' })],
      main: inRow(imageClip, 5, 'a', 'b', 'c', 'd', 'e'),
      overlay: [track('captions', captionsAt([0.5, 3], [15.5, 3]))],
      audio: [track('voice', [audioClip('voice', { length: 25 })])],
    });
    // Taking e or c away from the shots beside it leaves the long part without one place to go to,
    // so the voice stays. The captions are compared after each edit, as a wrong move could be made
    // good by a later drag and not show at the end.
    for (const edit of [...cuts, drag('e', 0), drag('c', 0), drag('c', 20), drag('e', 25)]) {
      edit(editor);
      expect(tracksOf(editor).overlay.flatMap(spans)).toEqual(['Caption 1 0.5-3.5', 'Caption 2 15.5-18.5']);
    }
    expect(tracksOf(editor).audio.flatMap(spans)).toEqual(whole);
  },
);

test('the parts of a narration still go with their pictures once these stand together again', () => {
  waveformSummaryCache.speech.set('media:sound', 0.1);
  const editor = openCut({
    assets: [mediaAsset('sound', { type: 'audio' })],
    main: inRow(imageClip, 5, 'a', 'b', 'c', 'd', 'e'),
    audio: [track('voice', [audioClip('voice', { length: 25 })])],
  });
  // The first picture comes behind the others, of which one was in front of it.
  for (const edit of [splitAll(5, 'voice'), drag('e', 0), drag('a', 25)]) edit(editor);
  // The part from 5 belongs to b, c, d and e, which stand together again, though with e in front.
  // `trimStart` tells the parts apart, so [5, 0] means that the long part is now heard before the
  // one of a.
  const pieces = sortElements(tracksOf(editor).audio.flatMap(({ elements }) => elements));
  expect(pieces.map(({ trimStart }) => trimStart)).toEqual([seconds(5), 0]);
});

test.each<[string, string[], ...Edit[]]>([
  ['a slip is cut out of it', ['voice 0-5', 'voice 5-12', 'voice 14-25'], cutOut(12, 14, 'voice')],
  [
    'it is cut twice more',
    ['voice 0-5', 'voice 5-10', 'voice 10-15', 'voice 15-25'],
    splitAll(10, 'voice'),
    splitAll(15, 'voice'),
  ],
  [
    'a part of it is deleted',
    ['voice 0-5'],
    editor => editor.timeline.deleteElements({ elements: piecesAt(editor, 12, 'voice') }),
  ],
])('a cut narration whose pictures were parted stays where it is when %s', (_what, expected, ...edits) => {
  waveformSummaryCache.speech.set('media:sound', 0.1);
  const editor = openCut({
    assets: [mediaAsset('sound', { type: 'audio' })],
    main: inRow(imageClip, 5, 'a', 'b', 'c', 'd', 'e'),
    audio: [track('voice', [audioClip('voice', { length: 25 })])],
  });
  // Dragging e to the front parts the pictures of the piece from 5, and the further edits come on
  // top of that. The last shot is added at 25, behind the film, so it gives no piece a reason to
  // move.
  for (const edit of [splitAll(5, 'voice'), drag('e', 0), ...edits, add('new', 25)]) edit(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(expected);
});

test('a narration over talking films, of which a sentence was made a little quieter, goes with them when one is put before them', () => {
  waveformSummaryCache.speech.set('media:voice', 0.1).set('media:film', 0.1);
  // Films and voice both count as speech here, so that alone can't tell the narration from the
  // sound of the films. The shot of 3 s at the front must move the three pieces alike, also the
  // quieter one, from 5-9 to 8-12.
  const editor = openCut({
    main: inRow(videoClip, 5, 'a', 'b', 'c', 'd').map(film => ({ ...film, mediaId: 'film' })),
    audio: [track('voice', [audioClip('voice', { mediaId: 'voice', length: 20 })])],
  });
  splitAll(5, 'voice')(editor);
  splitAll(9, 'voice')(editor);
  const patch = { params: { volume: -6 } };
  editor.timeline.updateElements({
    updates: piecesAt(editor, 6, 'voice').map(piece => ({ ...piece, patch })),
  });
  add('three', 0)(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['voice 3-8', 'voice 8-12', 'voice 12-23']);
});
