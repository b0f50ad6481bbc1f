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
import { add, copyTo, dragTogether, type Edit, onMain, remove, trimTail } from '@tests/builders/mainEdits';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { expect, test } from 'vitest';
import type { EditorCore } from '../../core/EditorCore';
import { waveformSummaryCache } from '../../media/waveform/waveformSummaryCache';
import { sortElements } from '../../model/elements';
import { listElements } from '../../model/tracks';
import { addMedia } from '../edits/addMedia';

/** To before another shot, or to the end. */
const drag = (elementId: string, before?: string) => (editor: EditorCore) => {
  const { elements } = tracksOf(editor).main;
  const newStartTime = elements.find(({ id }) => id === before)?.startTime ?? seconds(99);
  const move = { elementId, sourceTrackId: 'main', targetTrackId: 'main', newStartTime };
  editor.timeline.moveElements({ moves: [move] });
};

/** Splits the sound there, as somebody does who goes through it from its beginning. */
const cut = (at: number) => (editor: EditorCore) => {
  const elementId = tracksOf(editor).audio[0]?.elements.findLast(
    ({ startTime }) => startTime < seconds(at),
  )?.id;
  editor.timeline.splitElements({
    elements: [{ trackId: 'sounds', elementId: elementId ?? '' }],
    splitTime: seconds(at),
  });
};

/** 复制, and the copy is dragged to the front, as for a teaser. */
const copyToFront = (elementId: string) => (editor: EditorCore) => {
  editor.timeline.duplicateElements({ elements: [onMain(elementId)] });
  const [copy] = editor.selection.getSelectedElements();
  drag(copy?.elementId ?? '', 'a')(editor);
};

type Case = [string, [at: number, length: number], string, string, ...Edit[]];
const play = (speech: number, lengths: number[], [, [at, length], , , ...edits]: Case) => {
  waveformSummaryCache.speech.set('media:sound', speech);
  const starts = lengths.map((_, index) => lengths.slice(0, index).reduce((sum, other) => sum + other, 0));
  const editor = openCut({
    assets: [mediaAsset('sound', { type: 'audio' })],
    main: lengths.map((length, index) => imageClip('abcde'[index] ?? '', { at: starts[index], length })),
    audio: [track('sounds', [audioClip('sound', { at, length })])],
  });
  for (const edit of edits) edit(editor);
  const { main, audio } = tracksOf(editor);
  const film = sortElements(main.elements).map(({ name }) => name);
  return { film: film.join(''), sound: audio.flatMap(spans).join().replaceAll('sound ', '') };
};

test.each<Case>([
  [
    'its shots are dragged to the front one by one',
    [10.5, 9],
    'cdabe',
    '0.5-9.5',
    drag('c', 'a'),
    drag('d', 'a'),
  ],
  ['the second is dragged there first', [10.5, 9], 'cdabe', '0.5-9.5', drag('d', 'a'), drag('c', 'd')],
  ['three of them are dragged to the end', [0, 14], 'deabc', '10-24', drag('a'), drag('b'), drag('c')],
  ['others are dragged away from before them', [10.5, 9], 'cdeab', '0.5-9.5', drag('a'), drag('b')],
  ['it begins on one that is dragged away from the others', [10.5, 9], 'cabde', '0.5-9.5', drag('c', 'a')],
  ['that one goes to the end, where there is no room for it', [5.5, 12], 'acdeb', '5.5-17.5', drag('b')],
  ['it begins on one from which another is dragged away', [10.5, 9], 'dabce', '15.5-24.5', drag('d', 'a')],
  ['one is dragged away and back', [10.5, 9], 'abcde', '10.5-19.5', drag('c', 'a'), drag('c', 'd')],
  [
    'one is deleted, and another dragged away and back',
    [5, 20],
    'abde',
    '5-25',
    remove('c'),
    drag('d', 'a'),
    drag('d', 'e'),
  ],
  [
    'a copy of its first one is dragged to the front, and that one exchanged',
    [10, 14],
    'cabnewde',
    '15-29',
    copyToFront('c'),
    remove('c'),
    add('new', 15),
  ],
  [
    'a copy of its first one is dragged to the front, and that one deleted, then a copy of the next',
    [5, 14],
    'bcacde',
    '15-29',
    copyToFront('b'),
    remove('b'),
    copyToFront('c'),
  ],
  [
    'another is dragged to the front, and the first one exchanged by one that was put before it',
    [4.5, 14.5],
    'canewde',
    '9.5-24',
    drag('c', 'a'),
    add('new', 10),
    remove('b'),
  ],
  ['another one comes between them for a time', [10.5, 9], 'abcde', '10.5-19.5', drag('e', 'd'), drag('e')],
  ['they change places, and do so again', [5.5, 9], 'abcde', '5.5-14.5', drag('c', 'b'), drag('b', 'c')],
  [
    'a shot is put before them while they are parted',
    [5.5, 9],
    'ebacd',
    '5.5-14.5',
    drag('b', 'a'),
    drag('e', 'b'),
  ],
  ['one of all shots under it is dragged to the front', [0.4, 24], 'eabcd', '0.4-24.4', drag('e', 'a')],
  ['so is one under which it ends early', [0, 21.5], 'eabcd', '0-21.5', drag('e', 'a')],
  [
    'all but the title are in another order',
    [5, 20],
    'adecb',
    '5-25',
    drag('e', 'b'),
    drag('d', 'e'),
    drag('b'),
  ],
  ['one that came between them is deleted', [10.5, 9], 'abcd', '10.5-19.5', drag('e', 'd'), remove('e')],
  [
    'it was cut where they change, and one is dragged away',
    [0, 14],
    'cabde',
    '0-4,5-10,10-15',
    cut(5),
    cut(10),
    drag('c', 'a'),
  ],
  [
    'it was cut between two chapters, and the second of them is dragged before the first',
    [0, 19],
    'cdabe',
    '0-9,10-20',
    cut(10),
    drag('c', 'a'),
    drag('d', 'a'),
  ],
  [
    'a cough was cut out of it just before a change, and a new shot comes long before that',
    [0, 24],
    'anewbcde',
    '0-9.3,9.7-24',
    cut(9.3),
    cut(9.7),
    editor => {
      const cough = tracksOf(editor).audio[0]?.elements.find(({ startTime }) => startTime === seconds(9.3));
      editor.timeline.deleteElements({ elements: [{ trackId: 'sounds', elementId: cough?.id ?? '' }] });
    },
    add('new', 5),
  ],
  ['a new shot is put before all', [0, 25], 'logoabcde', '3-28', add('logo', 0)],
  ['a new shot is put before all that it outlasts', [0, 32], 'logoabcde', '3-35', add('logo', 0)],
  [
    'most of its shots are still to come, and the film gets another opening',
    [0, 60],
    'logoabcde',
    '0-60',
    add('logo', 0),
  ],
  [
    'its first one is deleted together with all before that',
    [10, 14],
    'de',
    '0-14',
    editor => editor.timeline.deleteElements({ elements: ['a', 'b', 'c'].map(onMain) }),
  ],
  ['the first of them gets longer', [5.5, 9], 'abcde', '5.5-14.5', trimTail('b', 8)],
])('a narration over several shots is with them when %s', (...given) => {
  expect(play(0.1, [5, 5, 5, 5, 5], given)).toEqual({ film: given[2], sound: given[3] });
});

test.each<[number, ...Case]>([
  [0.1, 'narration', [0, 20], 'ba', '0-20', drag('b', 'a')],
  [-0.1, 'song', [0, 20], 'ba', '0-20', drag('b', 'a')],
  [-0.1, 'song that was dropped late', [2, 18], 'ba', '2-20', drag('b', 'a')],
  [
    -0.1,
    'song that was dropped late, while others are shortened',
    [2, 18],
    'ab',
    '2-20',
    drag('b', 'a'),
    trimTail('b', 1),
    trimTail('b', 8),
    drag('b'),
  ],
])(
  'what lies under the whole film stays there, also when one shot is longer than all others (%s, %s)',
  (speech, ...given) => {
    expect(play(speech, [12, 8], given)).toEqual({ film: given[2], sound: given[3] });
  },
);

test.each([
  ['twice', '0-24 24-48'],
  ['and is short', '0-12 12-24'],
  ['for the last seconds', '0-34 34-38'],
  ['with a fade', '0-34 32-38'],
  ['with a small gap', '0-33 33.5-38'],
  ['with a pause', '0-33 35-38'],
  ['many times', '0-8 8-16 16-24 24-32 32-38'],
])('music that was laid behind itself %s plays on when a shot under it goes', (_name, parts) => {
  waveformSummaryCache.speech.set('media:sound', -0.1);
  const music = parts.split(' ').map((part, index) => {
    const [at = 0, end = 0] = part.split('-').map(Number);
    return track(`${index}`, [audioClip(`${index}`, { name: 'music', at, length: end - at })]);
  });
  const main = [
    imageClip('a', { length: 8 }),
    imageClip('b', { at: 8, length: 10 }),
    imageClip('c', { at: 18, length: 16 }),
    imageClip('d', { at: 34, length: 4 }),
  ];
  const editor = openCut({ main, audio: music });
  remove('b')(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(music.flatMap(spans));
});

test.each([
  ['takes its own song along', ['one', 'two', 'three'], ['one 10-20', 'two 0-9.7', 'three 20-30']],
  [
    'leaves music that goes on under the whole film',
    ['one', 'one', 'one'],
    ['one 0-10', 'one 10-19.7', 'one 20-30'],
  ],
])('a chapter that is dragged to the front %s', (_name, songs, expected) => {
  for (const song of songs) waveformSummaryCache.speech.set(`media:${song}`, -0.1);
  const editor = openCut({
    main: inRow(imageClip, 5, 'a', 'b', 'c', 'd', 'e', 'f'),
    audio: songs.map((name, at) =>
      track(`${at}`, [audioClip(`${at}`, { name, mediaId: name, at: at * 10, length: at === 1 ? 9.7 : 10 })]),
    ),
  });
  dragTogether(0, 'c', 'd')(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(expected);
});

test('music that was laid behind itself goes with its own shots when the first film is deleted, music and all', () => {
  waveformSummaryCache.speech.set('media:sound', -0.1);
  const editor = openCut({
    main: ['a', 'b', 'c', 'd'].map((id, at) => imageClip(id, { at: at * 10, length: 10 })),
    audio: [track('music', [audioClip('first', { length: 20 }), audioClip('again', { at: 20, length: 20 })])],
  });
  const elements = [onMain('a'), onMain('b'), { trackId: 'music', elementId: 'first' }];
  editor.timeline.deleteElements({ elements });
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['again 0-20']);
});

test.each([
  ['at once', ['a', 'b', 'c', 'd', 'song']],
  ['in two goes', ['a', 'b', 'c'], ['d', 'song']],
  ['one by one from the end', ['d'], ['c'], ['b'], ['a'], ['song']],
])(
  'music that was copied with its shots, and began before them, goes with these when all else is deleted %s',
  (_name, ...goes) => {
    waveformSummaryCache.speech.set('media:sound', -0.1);
    const editor = openCut({
      assets: [mediaAsset('picture'), mediaAsset('sound', { type: 'audio' })],
      main: inRow(imageClip, 5, 'a', 'b', 'c', 'd'),
      audio: [track('music', [audioClip('song', { at: 7, length: 13 })])],
    });
    const originals = listElements(tracksOf(editor));
    const copied = originals.filter(({ element }) => ['c', 'd', 'song'].includes(element.id));
    copyTo(20, copied)(editor);
    for (const ids of goes)
      editor.timeline.deleteElements({
        elements: originals.filter(({ element }) => ids.includes(element.id)),
      });
    expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['song 0-13']);
  },
);

const nth = (editor: EditorCore, at: number) => sortElements(tracksOf(editor).main.elements)[at]?.id ?? '';
const removeNth =
  (at: number): Edit =>
  editor =>
    remove(nth(editor, at))(editor);

test.each<[string, string, ...Edit[]]>([
  ['a logo is put in front', '0-20 26-46', add('logo', 0)],
  ['a shot of the first film goes, and is replaced', '0-20 23-43', remove('b'), add('six', 8)],
  ['the first film gets too short for its own: it waits, and nothing plays twice', '0-20 20-40', remove('b')],
  ['its own first shot is exchanged', '0-20 23-43', removeNth(3), add('six', 23)],
])('the music of a copied film begins with that when %s', (_name, expected, ...edits) => {
  waveformSummaryCache.speech.set('media:sound', -0.1);
  const editor = openCut({
    assets: [mediaAsset('picture'), mediaAsset('sound', { type: 'audio' })],
    main: [
      imageClip('a', { length: 8 }),
      imageClip('b', { at: 8, length: 6 }),
      imageClip('c', { at: 14, length: 9 }),
    ],
    audio: [track('music', [audioClip('song', { length: 20 })])],
  });
  const elements = [...['a', 'b', 'c'].map(onMain), { trackId: 'music', elementId: 'song' }];
  copyTo(23, elements)(editor);
  for (const edit of edits) edit(editor);
  expect(tracksOf(editor).audio.flatMap(spans).join(' ').replaceAll('song ', '')).toBe(expected);
});

const listCopies = (editor: EditorCore) =>
  listElements(tracksOf(editor)).filter(({ element }) => element.startTime >= seconds(15));
const trimNth =
  (at: number, length: number): Edit =>
  editor =>
    trimTail(nth(editor, at), length)(editor);

test.each<[string, string, ...Edit[]]>([
  [
    'its copy is copied as well, and gets longer',
    '0-15 15-30 32-47',
    ({ clipboard }) => void clipboard.paste({ time: seconds(30) }),
    trimNth(4, 7),
  ],
  [
    'its copy is dragged to the front, and gets longer',
    '0-15 17-32',
    editor => {
      const moves = listCopies(editor).map(({ track: { id }, element }) => ({
        elementId: element.id,
        sourceTrackId: id,
        targetTrackId: id,
        newStartTime: element.startTime - seconds(15),
      }));
      editor.timeline.moveElements({ moves });
    },
    trimNth(0, 7),
  ],
  [
    'its copy gets an end card and longer music, and the first film gets longer',
    '0-15 17-35',
    add('card', 30),
    editor => {
      const elements = listCopies(editor).filter(({ element }) => element.type === 'audio');
      editor.timeline.deleteElements({ elements });
      addMedia(editor, mediaAsset('sound', { name: 'song', type: 'audio', duration: 18 }), seconds(15));
    },
    trimNth(0, 7),
  ],
  [
    'one picture of the first film is left',
    '0-15 15-30',
    editor => editor.timeline.deleteElements({ elements: ['b', 'c'].map(onMain) }),
  ],
])('music that is as long as its film stays with that when %s', (_name, expected, ...edits) => {
  waveformSummaryCache.speech.set('media:sound', -0.1);
  const editor = openCut({
    assets: [mediaAsset('picture'), mediaAsset('sound', { type: 'audio' })],
    main: inRow(imageClip, 5, 'a', 'b', 'c'),
    audio: [track('music', [audioClip('song', { length: 15 })])],
  });
  copyTo(15)(editor);
  for (const edit of edits) edit(editor);
  const songs = sortElements(tracksOf(editor).audio.flatMap(({ elements }) => elements));
  expect(spans(track('all', songs)).join(' ').replaceAll('song ', '')).toBe(expected);
});

test.each([
  ['pictures', ['a', 'b', 'c'].map(onMain)],
  ['pictures with their noise', [...['a', 'b', 'c'].map(onMain), { trackId: 'noises', elementId: 'bell' }]],
])('two songs that follow each other play on without a pause, also over copied %s', (_name, elements) => {
  waveformSummaryCache.speech.set('media:sound', -0.1);
  const editor = openCut({
    assets: [mediaAsset('picture'), mediaAsset('sound', { type: 'audio' })],
    main: inRow(imageClip, 5, 'a', 'b', 'c'),
    audio: [
      track('music', [audioClip('song', { length: 18 })]),
      track('noises', [audioClip('bell', { at: 6, length: 1 })]),
    ],
  });
  copyTo(15, elements)(editor);
  addMedia(editor, mediaAsset('sound', { name: 'next', type: 'audio', duration: 12 }), seconds(18));
  trimTail('a', 7)(editor);
  const sounds = tracksOf(editor).audio.flatMap(spans);
  expect(sounds.filter(sound => !sound.startsWith('bell'))).toEqual(['song 0-18', 'next 18-30']);
});

test('each chapter keeps its own song when the pictures of another are deleted, whose song waits for new ones', () => {
  const names = ['one', 'two', 'three'];
  for (const name of names) waveformSummaryCache.speech.set(`media:${name}`, -0.1);
  const editor = openCut({
    assets: [mediaAsset('picture'), ...names.map(name => mediaAsset(name, { type: 'audio' }))],
    main: inRow(imageClip, 6, 'a', 'b', 'c', 'd', 'e', 'f'),
    audio: [
      track(
        'music',
        names.map((name, at) => audioClip(name, { mediaId: name, at: at * 12, length: 12 })),
      ),
    ],
  });
  const songs = () => tracksOf(editor).audio.flatMap(spans).join(', ');
  for (const shot of ['c', 'd']) remove(shot)(editor);
  expect(songs()).toBe('one 0-12, three 12-24, two 24-36');
  for (let step = 0; step < 2; step++) editor.command.undo();
  editor.timeline.deleteElements({ elements: ['c', 'd'].map(onMain) });
  expect(songs()).toBe('one 0-12, three 12-24, two 24-36');
  add('six', 12)(editor);
  expect(songs()).toBe('one 0-12, two 12-24, three 24-36');
});

test('music that begins behind an opening stays under the film when its first picture is deleted, also before one with a jingle', () => {
  for (const name of ['song', 'jingle']) waveformSummaryCache.speech.set(`media:${name}`, -0.1);
  const editor = openCut({
    assets: [mediaAsset('picture')],
    main: inRow(imageClip, 5, ...'abcdefghijkl'),
    audio: [
      track('music', [audioClip('song', { mediaId: 'song', at: 5, length: 45 })]),
      track('jingles', [audioClip('jingle', { mediaId: 'jingle', at: 10, length: 10 })]),
    ],
  });
  editor.timeline.deleteElements({ elements: [onMain('b')] });
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['song 5-50', 'jingle 5-15']);
});

test('the noise of a copied shot goes with that to the front, under the music of the first film', () => {
  waveformSummaryCache.speech.set('media:sound', -0.1);
  const editor = openCut({
    assets: [mediaAsset('picture'), mediaAsset('sound', { type: 'audio' })],
    main: ['rainy', 'b', 'c'].map((id, at) => imageClip(id, { at: at * 14, length: 14 })),
    audio: [
      track('music', [audioClip('song', { length: 42 })]),
      track('noises', [audioClip('rain', { length: 12 })]),
    ],
  });
  copyTo(42)(editor);
  drag(nth(editor, 3), 'rainy')(editor);
  expect(tracksOf(editor).audio.flatMap(spans).sort()).toEqual([
    'rain 0-12',
    'rain 14-26',
    'song 0-42',
    'song 42-84',
  ]);
});

test.each<[string, ...Edit[]]>([
  ['a new first picture is put before the old one, which is deleted', add('six', 0), removeNth(1)],
  ['the first picture is deleted, and a new one put there', removeNth(0), add('six', 0)],
  ['an opening is put in front', add('logo', 0)],
])('a film whose original was deleted is like one that was never copied when %s', (_name, ...edits) => {
  waveformSummaryCache.speech.set('media:sound', -0.1);
  const [fresh, copied] = [false, true].map(isCopied => {
    const editor = openCut({
      assets: [mediaAsset('picture'), mediaAsset('sound', { type: 'audio' })],
      main: inRow(imageClip, 6, 'a', 'b', 'c'),
      overlay: [
        track('titles', [textClip('title', { at: 1, length: 2 })]),
        track('marks', [textClip('mark', { length: 18 })]),
      ],
      audio: [track('music', [audioClip('song', { length: 18 })])],
    });
    const elements = listElements(tracksOf(editor));
    if (isCopied) {
      copyTo(18, elements)(editor);
      editor.timeline.deleteElements({ elements });
    }
    for (const edit of edits) edit(editor);
    return listElements(tracksOf(editor))
      .map(({ element }) => element.name + element.startTime)
      .sort();
  });
  expect(copied).toEqual(fresh);
});
