import { audioClip, imageClip, inSeconds, mediaAsset, seconds, spans, track } from '@tests/builders/cut';
import { add, dragTogether, type Edit, onMain, piecesAt, remove, splitAll } from '@tests/builders/mainEdits';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { expect, test } from 'vitest';
import { waveformSummaryCache } from '../../media/waveform/waveformSummaryCache';
import { type ElementPatch, sortElements } from '../../model/elements';
import { elementVolumeDb, isElementMuted } from '../../model/sound';
import { overlap } from './holds';

/** Changes a part of the music. */
const change =
  (from: number, to: number, patch: ElementPatch): Edit =>
  editor => {
    for (const at of [from, to]) splitAll(at, 'songs')(editor);
    const updates = piecesAt(editor, from, 'songs').map(piece => ({ ...piece, patch }));
    editor.timeline.updateElements({ updates });
  };

/** Three chapters under one song, which was cut and made quieter in some places. Where it is too short, it is laid twice. */
function openChapters(quiet: [from: number, to: number][], songLength = 38) {
  waveformSummaryCache.speech.set('media:voice', 0.2).set('media:phone', 0.05).set('media:song', -0.1);
  const shots = { a1: [0, 6], a2: [6, 5], a3: [11, 5], b1: [16, 6], b2: [22, 4], c1: [26, 6], c2: [32, 6] };
  const editor = openCut({
    assets: ['voice', 'phone', 'song'].map(id => mediaAsset(id, { type: 'audio', duration: 38 })),
    main: Object.entries(shots).map(([id, [at, length]]) => imageClip(id, { at, length })),
    audio: [
      track(
        'talks',
        [0, 16, 26].map(at =>
          audioClip(`talk ${at}`, { mediaId: at === 26 ? 'phone' : 'voice', at, length: 6 }),
        ),
      ),
      track(
        'songs',
        [0, songLength]
          .filter(at => at < 38)
          .map(at =>
            audioClip(`song ${at}`, { mediaId: 'song', at, length: songLength, fadeOut: seconds(2) }),
          ),
      ),
    ],
  });
  for (const [from, to] of quiet) change(from, to, { params: { volume: -16 } })(editor);
  return editor;
}

const songOf = (editor: ReturnType<typeof openChapters>) =>
  sortElements(
    tracksOf(editor).audio.flatMap(({ elements }) => elements.filter(({ name }) => name.startsWith('song'))),
  );
const quietOf = (editor: ReturnType<typeof openChapters>) =>
  spans(
    track(
      'quiet',
      songOf(editor).filter(piece => elementVolumeDb(piece) < 0),
    ),
  ).map(span => span.replace(/.* /, ''));

/** Takes one away again that was added. */
const removeAdded =
  (name: string): Edit =>
  editor =>
    remove(tracksOf(editor).main.elements.find(shot => shot.name === name)?.id ?? '')(editor);

const removeTalk: Edit = editor =>
  editor.timeline.deleteElements({ elements: [onMain('b1'), { trackId: 'talks', elementId: 'talk 16' }] });

test.each<[string, string[], ...Edit[]]>([
  ['a photo is deleted', ['0-6', '11-17', '21-27'], remove('a2')],
  ['one is put in front', ['6-12', '22-28', '32-38'], add('six', 0)],
  ['that is deleted again', ['0-6', '16-22', '26-32'], add('six', 0), removeAdded('six')],
  ['the last chapter is dragged to the front', ['0-6', '12-18', '28-34'], dragTogether(0, 'c1', 'c2')],
  ['two come right behind each other', ['0-12', '16-22'], remove('a2'), remove('a3')],
  ['these are parted again', ['0-6', '12-18', '22-28'], remove('a2'), remove('a3'), add('six', 6)],
  [
    'the last one has been heard beyond the end of the song',
    ['0-6', '16-22', '26-32'],
    add('six', 6),
    add('three', 6),
    removeAdded('six'),
    removeAdded('three'),
  ],
  [
    'the last one has been heard behind the song',
    ['0-6', '16-22', '26-32'],
    add('six', 6),
    add('six', 6),
    removeAdded('six'),
    removeAdded('six'),
  ],
  ['a talk is deleted with its picture', ['0-6', '20-26'], removeTalk],
])('a song is quiet under the talks when %s', (_when, expected, ...edits) => {
  const editor = openChapters([
    [0, 6],
    [16, 22],
    [26, 32],
  ]);
  const before = tracksOf(editor);
  const levels = new Map(songOf(editor).map(piece => [piece.id, elementVolumeDb(piece)]));
  for (const edit of edits) edit(editor);
  expect(quietOf(editor)).toEqual(expected);
  // A selected piece doesn't turn into one of the others.
  for (const piece of songOf(editor))
    expect(levels.get(piece.id) ?? elementVolumeDb(piece)).toBe(elementVolumeDb(piece));
  // The music plays on over its cuts, and ends as it did.
  const song = songOf(editor);
  expect(song.map(({ trimStart }) => trimStart)).toEqual(song.map(({ startTime }) => startTime));
  expect(song.map(piece => 'fadeOut' in piece && piece.fadeOut)).toEqual([
    ...song.slice(1).map(() => undefined),
    seconds(2),
  ]);
  for (const _edit of edits) editor.command.undo();
  expect(tracksOf(editor)).toEqual(before);
});

test('a selected quiet piece of a song stays the one of its talk when pictures are put in and moved', () => {
  const editor = openChapters([
    [0, 6],
    [16, 22],
    [26, 32],
  ]);
  const findQuiet = () =>
    tracksOf(editor).audio.flatMap(({ elements }) =>
      elements
        .filter(({ name }) => name.startsWith('talk'))
        .map(talk => [talk.name, songOf(editor).find(piece => overlap(piece, talk) > 0)?.id]),
    );
  const before = findQuiet().sort();
  add('six', 6)(editor);
  expect(findQuiet().sort()).toEqual(before);
  dragTogether(0, 'c1', 'c2')(editor);
  expect(findQuiet().sort()).toEqual(before);
});

test.each<[string, string[], ...Edit[]]>([
  ['over its seam', ['0-6', '19-24', '24-25', '29-35'], add('three', 6)],
  ['in the second one', ['0-6', '28-34', '38-44'], add('six', 6), add('six', 6)],
])('a song that is laid twice is quiet under a talk that comes to lie %s', (_where, expected, ...edits) => {
  // Within the second talk it was cut once more by mistake.
  const editor = openChapters(
    [
      [0, 6],
      [16, 18],
      [18, 22],
      [26, 32],
    ],
    24,
  );
  for (const edit of edits) edit(editor);
  expect(quietOf(editor)).toEqual(expected);
});

test('what else a hand has made of a song stays when its quiet parts move', () => {
  const editor = openChapters([
    [0, 6],
    [16, 22],
    [26, 32],
  ]);
  change(7, 9, { params: { muted: true } })(editor);
  change(22, 26, { fadeIn: seconds(1) })(editor);
  change(34, 38, { params: { volume: 3 } })(editor);
  remove('a3')(editor);
  const pieces = songOf(editor).map(piece => {
    const level = isElementMuted(piece) ? 'muted' : elementVolumeDb(piece);
    return [inSeconds(piece.startTime), level, 'fadeIn' in piece && piece.fadeIn ? 'fades in' : ''];
  });
  expect(pieces).toEqual([
    [0, -16, ''],
    [6, 0, ''],
    [7, 'muted', ''],
    [9, 0, ''],
    [11, -16, ''],
    [17, 0, 'fades in'],
    [21, -16, ''],
    [27, 0, ''],
    [34, 3, ''],
  ]);
});

test.each<[string, [from: number, to: number], Edit]>([
  ['a picture', [11, 16], remove('a2')],
  ['an opening, also when somebody talks there as everywhere', [0, 6], add('six', 0)],
  ['a chapter', [16, 26], remove('a2')],
])('what is quiet for %s stays', (_what, [from, to], edit) => {
  const editor = openChapters([[from, to]]);
  edit(editor);
  expect(quietOf(editor)).toEqual([`${from}-${to}`]);
});
