/*
 * Checks where spoken sentences, captions and titles end up when the pictures of the main track
 * are made longer or shorter to fit the sentences. Cases open a cut with pictures back to back and
 * sentences over them, run one or more edits through the editor, and compare the resulting spans,
 * written as "id start-end" in seconds. Edits are functions that take the editor, so a table row
 * can list several, and their order matters because each starts from the places the last one left.
 */
import {
  audioClip,
  imageClip,
  inRow,
  mediaAsset,
  seconds,
  spans,
  textClip,
  track,
} from '@tests/builders/cut';
import { drag, type Edit, remove } from '@tests/builders/mainEdits';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { add, setLength } from '@tests/builders/spokenFilm';
import { expect, test } from 'vitest';
import { waveformSummaryCache } from '../../media/waveform/waveformSummaryCache';

/**
 * Moves the sentence itself and leaves the pictures alone, as someone does who lays it by hand.
 * The target is an absolute time on the same track, not a distance.
 */
const layB =
  (at: number): Edit =>
  ({ timeline }) =>
    timeline.moveElements({
      moves: [{ elementId: 'B', sourceTrackId: 'voice', targetTrackId: 'voice', newStartTime: seconds(at) }],
    });

// The last two rows make an extra edit before the fitting loop, so the loop has to shorten a
// picture that is too long, or meets one that already has its length. The result must not depend
// on that order.
test.each<[string, number, ...Edit[]]>([
  ['one by one', 0],
  ['with pauses between the sentences', 0.3],
  ['the first one too far before', 0, setLength('1', 9)],
  ['the second one first', 0, setLength('2', 8.2)],
])(
  'sentences laid one behind the other stay there, with their captions, while shorter pictures are drawn out to them: %s',
  (_name, pause, ...edits) => {
    const lengths = [7.1, 8.2, 6.6];
    // Sums of the lengths, plus one pause before B and two before C: with 0.3 that gives 0, 7.4
    // and 15.9.
    const starts = [0, 7.1 + pause, 15.3 + 2 * pause];
    const editor = openCut({
      main: inRow(imageClip, 5, '1', '2', '3'),
      overlay: [
        track('titles', [textClip('title', { at: 11, length: 2 })]),
        track('captions', [textClip('Caption 1', { at: 9, length: 2, isHandwritten: true })]),
      ],
      audio: [
        track(
          'voice',
          lengths.map((length, index) => audioClip('ABC'[index] ?? '', { at: starts[index], length })),
        ),
      ],
    });
    // Taken before the edits: the audio is the expected result further down, since no sentence may
    // move, while only the ids of the pictures are used.
    const { main, audio } = tracksOf(editor);
    for (const edit of edits) edit(editor);
    for (const [index, length] of lengths.entries()) setLength(`${index + 1}`, length)(editor);
    // The cuts come from the lengths alone, so a pause makes no difference here. With pauses, the
    // sentences therefore begin 0.3 and 0.6 after their pictures.
    expect(tracksOf(editor).main.elements.map(({ startTime }) => startTime)).toEqual(
      [0, 7.1, 15.3].map(seconds),
    );
    // The title is the counterpart to the caption: it lay 1 second into the third picture, at 11
    // against 10, and goes along to 16.3, while the caption keeps to its sentence.
    expect([...tracksOf(editor).overlay, ...tracksOf(editor).audio].flatMap(spans)).toEqual([
      'title 16.3-18.3',
      'Caption 1 9-11',
      ...audio.flatMap(spans),
    ]);
    // The spans below hold only for sentences without pauses, which start exactly at the cuts.
    if (pause) return;
    // A picture that is still longer pushes them, and one that has its own sentence takes that along.
    for (const { id } of main.elements) setLength(id, 10)(editor);
    expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['A 0-7.1', 'B 10-18.2', 'C 20-26.6']);
  },
);

test.each<[string, number, [at: number, length: number][], string[]]>([
  [
    'each within its own picture',
    8,
    [
      [1, 5.3],
      [6.3, 6.6],
      [13.6, 4.6],
    ],
    ['A 1-6.3', 'B 8-14.6', 'C 16.6-21.2'],
  ],
  [
    'the next one within its own picture, behind a pause',
    8,
    [
      [0, 5.9],
      [6.3, 5],
    ],
    ['A 0-5.9', 'B 9.3-14.3'],
  ],
  [
    'of one narration, of which one comes to lie within a picture',
    5,
    [
      [0, 8],
      [8, 3],
      [11, 3],
    ],
    ['A 0-8', 'B 8-11', 'C 11-14'],
  ],
  [
    'of one narration that ends within the next picture',
    5,
    [
      [0, 7.5],
      [7.5, 2],
    ],
    ['A 0-7.5', 'B 8-10'],
  ],
])(
  'where sentences are once the picture of the first one is drawn out to 8 seconds: %s',
  (_, length, places, expected) => {
    // Only the first picture is always 5 seconds long, so the later ones are counted from 5 to lie
    // back to back.
    const later = ['2', '3', '4'].map((id, index) => imageClip(id, { at: 5 + index * length, length }));
    const sentences = places.map(([at, duration], index) =>
      audioClip('ABC'[index] ?? '', { at, length: duration }),
    );
    const editor = openCut({
      main: [imageClip('1', { length: 5 }), ...later],
      audio: [track('voice', sentences)],
    });
    setLength('1', 8)(editor);
    expect(tracksOf(editor).audio.flatMap(spans)).toEqual(expected);
  },
);

// The second picture covers 8-16, so 3.5 seconds of A are on it in both rows. That is most of A if
// it ends at 17.5, but less than half if it ends at 21.3.
test.each([
  ['it', 17.5, 21.5],
  ['the next one', 21.3, 25.9],
])(
  'sentences to whose end a picture is drawn out stay on it, with their captions, where the first one lies mostly on %s',
  (_, endOfA, endOfB) => {
    const editor = openCut({
      main: inRow(imageClip, 8, '1', '2', '3', '4'),
      overlay: [track('captions', [textClip('Caption 1', { at: endOfA, length: 2, isHandwritten: true })])],
      audio: [
        track('voice', [
          audioClip('A', { at: 12.5, length: endOfA - 12.5 }),
          audioClip('B', { at: endOfA, length: endOfB - endOfA }),
          audioClip('C', { at: endOfB, length: 3 }),
        ]),
      ],
    });
    // Three ends in a row for the second picture: at the end of B nothing moves, at 30 C is pushed
    // there, and back at 16 C must return to its old place.
    const placed = [endOfB, 30, 16].map(end => {
      // The second picture starts at 8, so its length is the wanted end less 8.
      setLength('2', end - 8)(editor);
      return [...tracksOf(editor).overlay, ...tracksOf(editor).audio].flatMap(spans);
    });
    const onSecond = [`Caption 1 ${endOfA}-${endOfA + 2}`, `A 12.5-${endOfA}`, `B ${endOfA}-${endOfB}`];
    const ofNext = `C ${endOfB}-${endOfB + 3}`;
    expect(placed).toEqual([
      [...onSecond, ofNext],
      [...onSecond, 'C 30-33'],
      [...onSecond, ofNext],
    ]);
  },
);

// With the first shot at 5 seconds, B would begin at 6, but A is heard until 7, so B waits there.
// Its distance of 1 second to the cut has to outlast the wait: at 8 seconds it begins at 9 again,
// not at 8 or 10.
test('a sentence that was laid a second behind the cut is there again once the shot before is as long as its own one', () => {
  const editor = openCut({
    main: [imageClip('1', { length: 8 }), imageClip('2', { at: 8 })],
    audio: [track('voice', [audioClip('A', { at: 1, length: 6 }), audioClip('B', { at: 9, length: 3 })])],
  });
  const placed = [5, 8].map(length => {
    setLength('1', length)(editor);
    return tracksOf(editor).audio.flatMap(spans);
  });
  expect(placed).toEqual([
    ['A 1-7', 'B 7-10'],
    ['A 1-7', 'B 9-12'],
  ]);
});

test.each<[string, string, ...Edit[]]>([
  ['that got shorter', 'B 9.7-12.7', setLength('1', 5)],
  ['that was exchanged for a shorter one', 'B 9.7-12.7', remove('1'), add('new', 0, 5)],
  [
    'that was exchanged, and the sentence then laid right behind the one before',
    'B 8-11',
    remove('1'),
    add('new', 0, 5),
    layB(5.9),
  ],
])(
  'where a sentence begins once the shot before it is drawn out again: one %s',
  (_name, expected, ...edits) => {
    const editor = openCut({
      main: inRow(imageClip, 5, '1', '2'),
      audio: [track('voice', [audioClip('A', { length: 5.9 }), audioClip('B', { at: 6.7, length: 3 })])],
    });
    // The first shot was fitted to its sentence, and the second one laid to its own shot then.
    setLength('1', 8)(editor);
    // Puts B 1.7 seconds behind the cut at 8, the distance that the first two rows expect to find
    // again.
    layB(9.7)(editor);
    for (const edit of edits) edit(editor);
    // Looked up by position, as the first shot is "new" instead of "1" in the rows that exchange
    // it. In the last row B was laid to 5.9 by hand, so its old distance no longer counts: it is
    // pushed to the cut at 8.
    setLength(tracksOf(editor).main.elements[0]?.id ?? '', 8)(editor);
    expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['A 0-5.9', expected]);
  },
);

test.each<[string, string[], Edit]>([
  ['the next one', ['A 0-3', 'B 3-8.6', 'C 11.6-16.6'], add('new', 8.6, 3)],
  ['the first one', ['A 0-3', 'B 6-11.6', 'C 11.6-16.6'], add('new', 3, 3)],
  ['the first one, drawn out', ['A 0-3', 'B 4-9.6', 'C 9.6-14.6'], setLength('1', 4)],
])(
  'sentences go with the shots that were fitted to them, also where these began later: behind %s',
  (_, spoken, edit) => {
    const editor = openCut({
      main: inRow(imageClip, 5, '1', '2', '3'),
      audio: [
        track('voice', [
          audioClip('A', { length: 3 }),
          audioClip('B', { at: 3, length: 5.6 }),
          audioClip('C', { at: 8.6 }),
        ]),
      ],
    });
    // The first two edits bring the cuts to 3 and 8.6, where B and C begin. Before, B began on the
    // first picture and C on the second, so following those would give wrong places after the last
    // edit.
    for (const change of [setLength('1', 3), setLength('2', 5.6), edit]) change(editor);
    expect(tracksOf(editor).audio.flatMap(spans)).toEqual(spoken);
  },
);

// B begins at 3.4, only 0.6 seconds before the first cut, yet belongs to the first picture. C
// starts with the second picture and goes along with it, to 8.3 or 9, which is why it comes to lie
// behind B.
test.each<[string, string[], ...Edit[]]>([
  ['just over both', ['A 0-3.4', 'C 8.3-11.8', 'B 3.4-8.3'], setLength('1', 8.3)],
  ['first over a part of it', ['A 0-3.4', 'C 9-12.5', 'B 3.4-8.3'], setLength('1', 6), setLength('1', 9)],
])(
  'a second sentence that was laid right behind the first stays on its picture, with its caption, however near the end it begins, also over a song that sounds like speech: drawn out %s',
  (_, spoken, ...edits) => {
    // Both sounds get a speech value, so the song is a candidate, too. It runs under the whole of
    // A and B and must neither move nor be taken for the sentence on the picture.
    waveformSummaryCache.speech.set('media:sound', 0.1).set('media:song', 0.02);
    const editor = openCut({
      assets: ['sound', 'song'].map(id => mediaAsset(id, { type: 'audio' })),
      main: inRow(imageClip, 4, '1', '2', '3'),
      overlay: [track('captions', [textClip('Caption 1', { at: 3.4, length: 2, isHandwritten: true })])],
      audio: [
        track('song', [audioClip('song', { mediaId: 'song', length: 20 })]),
        track('voice', [audioClip('A', { length: 3.4 }), audioClip('C', { at: 4, length: 3.5 })]),
        track('second sentences', [audioClip('B', { at: 3.4, length: 4.9 })]),
      ],
    });
    for (const edit of edits) edit(editor);
    expect([...tracksOf(editor).audio, ...tracksOf(editor).overlay].flatMap(spans)).toEqual([
      'song 0-20',
      ...spoken,
      'Caption 1 3.4-5.4',
    ]);
  },
);

// In the long row the first two pictures span two sentences each: 9.6 is the end of B, and 9.6 +
// 7.5 = 17.1 the end of D. In the short row each edited picture gets one sentence.
test.each<[string, number[], ...Edit[]]>([
  ['long', [0, 3.8, 9.6, 11.3, 17.1, 20.5], setLength('1', 9.6), setLength('2', 7.5), setLength('3', 3.4)],
  ['short', [0, 2.4, 7.1, 9.6, 12.5, 15.9], setLength('1', 2.4), setLength('2', 4.7), setLength('3', 2.5)],
])(
  'a narration that was cut into %s sentences stays in one while its pictures are fitted to these',
  (_, cuts, ...edits) => {
    waveformSummaryCache.speech.set('media:sound', 0.1);
    const sentences = cuts.slice(1).map((end, index) => {
      const at = cuts[index] ?? 0;
      // Each piece plays its own part of one recording, at the time where it lies in it. The
      // second long one runs from 3.8 to 9.6 of 20.5 seconds, so 3.8 are trimmed at its start and
      // 10.9 at its end.
      const [trimStart, trimEnd] = [seconds(at), seconds((cuts.at(-1) ?? 0) - end)];
      return audioClip('ABCDE'[index] ?? '', { take: 'narration', at, length: end - at, trimStart, trimEnd });
    });
    const editor = openCut({
      assets: [mediaAsset('sound', { type: 'audio' })],
      main: inRow(imageClip, 4, '1', '2', '3', '4'),
      audio: [track('voice', sentences)],
    });
    const { audio } = tracksOf(editor);
    for (const edit of edits) {
      edit(editor);
      // Compared after each edit, as a later one could hide a sentence that was moved for a while.
      expect(tracksOf(editor).audio.flatMap(spans)).toEqual(audio.flatMap(spans));
    }
  },
);

// With the first picture at 4 seconds, B has to wait for the end of A at 5.8, which is 1.8 behind
// its own cut. Drawing the second picture out to 11.4 fits it to B, so after the move B starts at
// 0 with it, not at 1.8.
test('a sentence that waits for another one begins with its picture again once that was drawn out to its end, and moved', () => {
  const editor = openCut({
    main: inRow(imageClip, 6, '1', '2'),
    audio: [track('voice', [audioClip('A', { length: 5.8 }), audioClip('B', { at: 6, length: 5.5 })])],
  });
  for (const edit of [setLength('1', 4), setLength('2', 7.4), drag('2', 0)]) edit(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['B 0-5.5', 'A 7.4-13.2']);
});

test.each<[string, string[], Edit]>([
  ['it is moved', ['E 0-3.8', 'A 3.8-9.1', 'B 9.1-14.8', 'C 14.8-23.4', 'D 23.4-25.8'], drag('5', 0)],
  [
    'the one before is longer',
    ['A 0-5.3', 'B 5.3-11', 'C 11-19.6', 'D 19.6-22', 'E 24-27.8'],
    setLength('4', 4.4),
  ],
])(
  'a sentence that came to lie on another picture while these were fitted goes with the one that is fitted to it: %s',
  (_, spoken, edit) => {
    const lengths = [5.3, 5.7, 8.6, 2.4, 3.8];
    const starts = [0, 5.3, 11, 19.6, 22];
    const sentences = lengths.map((length, index) =>
      audioClip('ABCDE'[index] ?? '', { at: starts[index], length }),
    );
    const editor = openCut({
      main: inRow(imageClip, 5.3, '1', '2', '3', '4', '5'),
      audio: [track('voice', sentences)],
    });
    // Fitted from first to last, the pictures pass under the sentences: once the third is 8.6
    // long, the fourth covers 19.6-24.9, and E at 22 lies on it until the fourth is shortened to
    // 2.4.
    for (const [index, length] of lengths.entries()) setLength(`${index + 1}`, length)(editor);
    // Only this edit shows which picture E belongs to, since it lies at 22 either way before. With
    // the fourth picture 2 seconds longer, E must go to 24 and D stay at 19.6.
    edit(editor);
    expect(tracksOf(editor).audio.flatMap(spans)).toEqual(spoken);
  },
);
