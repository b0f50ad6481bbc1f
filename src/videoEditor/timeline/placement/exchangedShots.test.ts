import {
  audioClip,
  imageClip,
  inRow,
  mediaAsset,
  seconds,
  spans,
  textClip,
  track,
  videoClip,
} from '@tests/builders/cut';
import { add, drag, type Edit, onMain, remove, split, trimTail } from '@tests/builders/mainEdits';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { expect, test } from 'vitest';
import { waveformSummaryCache } from '../../media/waveform/waveformSummaryCache';
import type { TimelineElement } from '../../model/elements';
import type { TimelineTrack } from '../../model/tracks';
import { addMedia } from '../edits/addMedia';

test.each<[string, ...Edit[]]>([
  ['deletes the old one, and drags the new one there', remove('b'), add('six', 12), drag('six', 6)],
  ['drags the new one there, and deletes the old one', add('six', 18), drag('six', 6), remove('b')],
  ['adds the new one first, and drags it there at last', add('six', 18), remove('b'), drag('six', 6)],
])('a title stays on a shot that is exchanged by a user who %s', (_name, ...edits) => {
  const editor = openCut({
    assets: [mediaAsset('film')],
    main: inRow(videoClip, 6, 'a', 'b', 'c'),
    overlay: [
      track('titles', [textClip('of b', { at: 7, length: 2 }), textClip('of c', { at: 13, length: 2 })]),
    ],
  });
  const titles = () => tracksOf(editor).overlay.flatMap(spans).sort();
  for (const edit of edits) edit(editor);
  expect(spans(tracksOf(editor).main)).toEqual(['a 0-6', 'six 6-12', 'c 12-18']);
  expect(titles()).toEqual(['of b 7-9', 'of c 13-15']);
  trimTail('a', 3)(editor);
  expect(titles()).toEqual(['of b 4-6', 'of c 10-12']);
});

const addPicture =
  (name: string, at: number): Edit =>
  editor =>
    void addMedia(editor, mediaAsset(name, { type: 'image' }), seconds(at));
const drawOut =
  (name: string, length = 10): Edit =>
  editor =>
    trimTail(tracksOf(editor).main.elements.find(shot => shot.name === name)?.id ?? '', length)(editor);
const cutOff =
  (at: number): Edit =>
  editor => {
    const shotAt = (from: number) =>
      tracksOf(editor).main.elements.find(({ startTime }) => startTime === seconds(from))?.id ?? '';
    split(shotAt(10), at)(editor);
    remove(shotAt(at))(editor);
  };

const bothOfB = ['b1 10.8-14.6', 'b2 15.3-19.1', 'c1 20.8-24.6', 'c2 25.3-29.1'];
test.each<[string, string[], ...Edit[]]>([
  ['is put in its place', bothOfB, remove('b'), addPicture('x', 10), drawOut('x')],
  ['was put before it', bothOfB, addPicture('x', 10), remove('b'), drawOut('x')],
  ['was drawn out before it', bothOfB, addPicture('x', 10), drawOut('x'), remove('b')],
  [
    'was drawn out before it, and too far at first',
    bothOfB,
    addPicture('x', 10),
    drawOut('x', 12),
    drawOut('x'),
    remove('b'),
  ],
  [
    'was too long before it, and cut off there',
    bothOfB,
    addPicture('x', 10),
    drawOut('x', 12),
    cutOff(20),
    remove('b'),
  ],
  [
    'is drawn out once the next is exchanged, too',
    bothOfB,
    remove('b'),
    addPicture('x', 10),
    remove('c'),
    addPicture('y', 15),
    drawOut('x'),
    drawOut('y'),
  ],
  [
    'gets another one behind it, and these change places',
    ['b2 10.3-14.1', 'b1 15.8-19.6', 'c1 20.8-24.6', 'c2 25.3-29.1'],
    remove('b'),
    addPicture('x', 10),
    addPicture('y', 15),
    drag('y', 10),
  ],
])('both sentences of a still picture go to the shorter new one, which %s', (_name, speeches, ...edits) => {
  waveformSummaryCache.speech.set('media:sound', 0.2);
  const sentences = ['a', 'b', 'c'].flatMap((id, index) => [
    audioClip(`${id}1`, { at: index * 10 + 0.8, length: 3.8 }),
    audioClip(`${id}2`, { at: index * 10 + 5.3, length: 3.8 }),
  ]);
  const editor = openCut({
    assets: [mediaAsset('sound', { type: 'audio' })],
    main: inRow(imageClip, 10, 'a', 'b', 'c'),
    audio: [track('voice', sentences)],
  });
  for (const edit of edits) edit(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['a1 0.8-4.6', 'a2 5.3-9.1', ...speeches]);
});

test.each<[string, string[], string[], ...Edit[]]>([
  [
    'another comes before the one that was put behind it',
    ['a 0-6', 'six 6-12', 'new 12-15', 'c 15-21'],
    ['of a 1-5', 'of b 13-15', 'of c 16-20'],
    add('new', 12),
    remove('b'),
    add('six', 6),
  ],
  [
    'an opening was put before it',
    ['opening 0-3', 'six 3-9', 'b 9-15', 'c 15-21'],
    ['of a 4-8', 'of b 10-14', 'of c 16-20'],
    add('opening', 0),
    remove('a'),
    add('six', 3),
  ],
  [
    'a longer opening is put before the new one, which was put behind it',
    ['six 0-6', 'new 6-9', 'b 9-15', 'c 15-21'],
    ['of a 7-9', 'of b 10-14', 'of c 16-20'],
    add('new', 6),
    remove('a'),
    add('six', 0),
  ],
  [
    'the one before it was exchanged, each after the new one was put before it',
    ['six 0-6', 'new 6-9', 'c 9-15'],
    ['of a 1-5', 'of b 7-9', 'of c 10-14'],
    add('six', 0),
    remove('a'),
    add('new', 6),
    remove('b'),
  ],
  [
    'the next one was dragged to the front before',
    ['c 0-6', 'a 6-12', 'six 12-18'],
    ['of a 7-11', 'of b 13-17', 'of c 1-5'],
    remove('b'),
    drag('c', 0),
    add('six', 12),
  ],
  [
    'the new one is much shorter, and dragged',
    ['a 0-6', 'c 6-12', 'new 12-15'],
    ['of a 1-5', 'of b 13-15', 'of c 7-11'],
    remove('b'),
    add('new', 6),
    drag('new', 15),
  ],
])(
  'titles stay on their shots, and end with these, when one is exchanged, and %s',
  (_name, shots, titles, ...edits) => {
    const names = ['a', 'b', 'c'];
    const editor = openCut({
      main: inRow(videoClip, 6, ...names),
      overlay: [
        track(
          'titles',
          names.map((id, index) => textClip(`of ${id}`, { at: index * 6 + 1, length: 4 })),
        ),
      ],
    });
    for (const edit of edits) edit(editor);
    expect(spans(tracksOf(editor).main)).toEqual(shots);
    expect(tracksOf(editor).overlay.flatMap(spans).sort()).toEqual(titles);
  },
);

test('a shot that comes beside another with a title of its own gets no second one when that is deleted', () => {
  const title = (id: string, at: number) => textClip(`of ${id}`, { at, length: 2 });
  const editor = openCut({
    main: inRow(videoClip, 6, 'a', 'b', 'c'),
    overlay: [track('titles', [title('b', 7), title('c', 13)])],
  });
  for (const edit of [drag('c', 6), remove('b')]) edit(editor);
  expect(spans(tracksOf(editor).main)).toEqual(['a 0-6', 'c 6-12']);
  expect(tracksOf(editor).overlay.flatMap(spans).sort()).toEqual(['of b 13-15', 'of c 7-9']);
});

test.each([
  ['another was deleted with its own', ['b']],
  ['others were deleted with theirs', ['b', 'bare']],
])('a shot that is put before the one that it replaces gets its title, also where %s', (_name, deleted) => {
  const title = (id: string, at: number) => textClip(`of ${id}`, { at, length: 2 });
  const editor = openCut({
    main: inRow(videoClip, 6, 'a', ...deleted, 'c', 'd'),
    overlay: [
      track('titles', [
        title('b', 7),
        title('c', 7 + 6 * deleted.length),
        title('d', 13 + 6 * deleted.length),
      ]),
    ],
  });
  editor.timeline.deleteElements({
    elements: [...deleted.map(onMain), { trackId: 'titles', elementId: 'of b' }],
  });
  for (const edit of [add('new', 6), remove('c')]) edit(editor);
  expect(tracksOf(editor).overlay.flatMap(spans)).toEqual(['of c 7-9', 'of d 10-12']);
});

test('a shot that replaces the first one gets its title, also after the chapter before it was deleted with its song', () => {
  waveformSummaryCache.speech.set('media:sound', -0.1);
  const editor = openCut({
    main: inRow(videoClip, 6, 'a', 'b', 'c', 'd'),
    overlay: [track('titles', [textClip('of c', { at: 13, length: 2 })])],
    audio: [track('songs', [audioClip('song', { length: 12 })])],
  });
  editor.timeline.deleteElements({
    elements: [onMain('a'), onMain('b'), { trackId: 'songs', elementId: 'song' }],
  });
  for (const edit of [add('new', 0), remove('c')]) edit(editor);
  expect(tracksOf(editor).overlay.flatMap(spans)).toEqual(['of c 1-3']);
});

test('titles of shots that are deleted together keep their order and distances, and find the new ones', () => {
  const names = ['a', 'b', 'c', 'd'];
  const editor = openCut({
    assets: [mediaAsset('picture', { type: 'image' })],
    main: inRow(imageClip, 3, ...names),
    overlay: [
      track(
        'titles',
        names.map((id, index) => textClip(`of ${id}`, { at: index * 3 + 1, length: 1 })),
      ),
    ],
  });
  const titles = () => tracksOf(editor).overlay.flatMap(spans).sort();
  const replaced = ['a', 'b', 'c'].map(onMain);
  editor.selection.setSelectedElements({ elements: replaced });
  editor.clipboard.copy();
  editor.timeline.deleteElements({ elements: replaced });
  expect(titles()).toEqual(['of a 1-2', 'of b 4-5', 'of c 7-8', 'of d 1-2']);

  for (const [index, id] of ['x', 'y', 'z'].entries()) add(id, index * 3)(editor);
  expect(titles()).toEqual(['of a 1-2', 'of b 4-5', 'of c 7-8', 'of d 10-11']);
  drag('y', 12)(editor);
  expect(titles()).toEqual(['of a 1-2', 'of b 10-11', 'of c 4-5', 'of d 7-8']);

  // The deleted ones themselves have their own again.
  for (let step = 0; step < 4; step++) editor.command.undo();
  editor.clipboard.paste({ time: seconds(0) });
  drag('b', 12)(editor);
  expect(titles()).toEqual(['of a 1-2', 'of b 10-11', 'of c 4-5', 'of d 7-8']);
});

test.each([
  ['shorter', 5, 3],
  ['a little longer', 5, 6],
  ['as short', 0.8, 0.8],
])(
  'titles of shots that are deleted together begin with their own new ones, which are %s',
  (_name, length, newLength) => {
    const starts = [0, 1, 2].map(at => at * length);
    const shots = starts.map((at, index) => imageClip(`${index}`, { at, length }));
    const editor = openCut({
      main: [...shots, imageClip('last', { at: 3 * length })],
      overlay: [
        track(
          'titles',
          starts.map((at, index) => textClip(`of ${index}`, { at, length: 0.6 })),
        ),
      ],
    });
    editor.timeline.deleteElements({ elements: shots.map(({ id }) => onMain(id)) });
    for (const at of [0, 1, 2])
      addMedia(editor, mediaAsset(`${at}`, { duration: newLength }), seconds(at * newLength));
    const { main, overlay } = tracksOf(editor);
    const startsOf = ({ elements }: TimelineTrack) => elements.slice(0, 3).map(({ startTime }) => startTime);
    expect(overlay.map(startsOf)).toEqual([startsOf(main)]);
  },
);

test('without the magnet, each place of shots that are deleted together stays where it was', () => {
  const editor = openCut({
    magnet: false,
    assets: [mediaAsset('picture', { type: 'image' })],
    main: inRow(imageClip, 3, 'a', 'b', 'c', 'd'),
    overlay: [track('titles', [textClip('of c', { at: 7, length: 1 })])],
  });
  editor.timeline.deleteElements({ elements: ['b', 'c'].map(onMain) });
  editor.timeline.insertElement({
    element: imageClip('x', { at: 6, length: 3 }),
    placement: { mode: 'explicit', trackId: 'main' },
  });
  drag('x', 20)(editor);
  expect(tracksOf(editor).overlay.flatMap(spans)).toEqual(['of c 21-22']);
});

test('of shots that were deleted together, one that is back has its own again, and the next new one gets the rest', () => {
  const editor = openCut({
    assets: [mediaAsset('picture', { type: 'image' }), mediaAsset('sound', { type: 'audio', duration: 3 })],
    main: inRow(imageClip, 3, 'a', 'b', 'c', 'd'),
    audio: [track('speeches', inRow(audioClip, 3, 'of a', 'of b', 'of c', 'of d'))],
  });
  const speeches = () => tracksOf(editor).audio.flatMap(spans).sort();
  editor.selection.setSelectedElements({ elements: [onMain('b')] });
  editor.clipboard.copy();
  editor.timeline.deleteElements({ elements: ['b', 'c'].map(onMain) });
  editor.clipboard.paste({ time: seconds(3) });
  add('x', 6)(editor);
  expect(speeches()).toEqual(['of a 0-3', 'of b 3-6', 'of c 6-9', 'of d 9-12']);
  drag('b', 12)(editor);
  expect(speeches()).toEqual(['of a 0-3', 'of b 9-12', 'of c 3-6', 'of d 6-9']);
});

test('what lay on a picture that was deleted with a piece of a film stays away from the rest of that film', () => {
  const piece = (id: string, at: number, from: number) =>
    videoClip(id, { at, length: 3, trimStart: seconds(from), take: 'film' });
  const editor = openCut({
    assets: [mediaAsset('picture', { type: 'image' }), mediaAsset('film', { duration: 9, hasAudio: false })],
    main: [piece('a', 0, 0), piece('b', 3, 3), imageClip('c', { at: 6, length: 3 }), piece('d', 9, 6)],
    overlay: [track('titles', [textClip('of c', { at: 7, length: 1 })])],
  });
  editor.timeline.deleteElements({ elements: ['b', 'c'].map(onMain) });
  add('x', 3)(editor);
  add('y', 6)(editor);
  expect(tracksOf(editor).overlay.flatMap(spans)).toEqual(['of c 7-8']);
});

test.each([
  [
    'the beginning of a film is cut off, and a shot put before the rest',
    inRow(videoClip, 6, 'a', 'b'),
    0,
    'of a 3-5',
  ],
  ['a part is cut out of a film, and a shot put there', inRow(videoClip, 6, 'a', 'b'), 2, 'of a 2-4'],
  ['the first half of a still picture is exchanged', inRow(imageClip, 6, 'a', 'b'), 0, 'of a 0-2'],
])('a title stays with what it was laid on when %s', (_name, main, at, title) => {
  const editor = openCut({
    assets: [mediaAsset('picture', { type: 'image' })],
    main,
    overlay: [track('titles', [textClip('of a', { at, length: 2 })])],
  });
  const pieceAt = (time: number) =>
    tracksOf(editor).main.elements.find(({ startTime }) => startTime === seconds(time))?.id ?? '';
  if (at > 0) split('a', at)(editor);
  split(pieceAt(at), at + 2)(editor);
  remove(pieceAt(at))(editor);
  add('new', at)(editor);
  expect(tracksOf(editor).overlay.flatMap(spans)).toEqual([title]);
});

const noiseOf = (id: string, at: number, length: number) => audioClip(id, { at, length, mediaId: 'noise' });
test.each<[string, string[], string[], ...TimelineElement[]]>([
  [
    'title and noise wait within the film for a new one',
    ['title 7-9', 'noise 8-10'],
    ['title 13-15', 'noise 14-16'],
    noiseOf('noise', 8, 2),
  ],
  [
    'its wind goes on from that of another shot, and is no song with it',
    ['title 7-9', 'wind c 0-6', 'wind b 6-12'],
    ['title 13-15', 'wind c 0-6', 'wind b 12-18'],
    noiseOf('wind b', 6, 6),
    noiseOf('wind c', 12, 6),
  ],
  [
    'its bell does so, too, though it sounds like speech',
    ['title 7-9', 'bell 8-9'],
    ['title 13-15', 'bell 14-15'],
    audioClip('bell', { at: 8, length: 1 }),
  ],
  [
    'its title stays with its sentence, which would be heard over another one',
    ['title 13-15', 'said a 6-10', 'said b 12-16'],
    ['title 13-15', 'said a 6-10', 'said b 12-16'],
    audioClip('said a', { length: 4 }),
    audioClip('said b', { at: 6, length: 4 }),
  ],
])(
  'where a shot was deleted before the last one, and that is dragged to the front, %s',
  (_name, waiting, found, ...sounds) => {
    waveformSummaryCache.speech.set('media:sound', 0.2).set('media:noise', -0.1);
    const editor = openCut({
      main: inRow(videoClip, 6, 'a', 'b', 'c'),
      overlay: [track('titles', [textClip('title', { at: 7, length: 2 })])],
      audio: [track('sounds', sounds)],
    });
    const others = () => [...tracksOf(editor).overlay, ...tracksOf(editor).audio].flatMap(spans);
    remove('b')(editor);
    drag('c', 0)(editor);
    expect(others()).toEqual(waiting);
    add('six', 12)(editor);
    expect(others()).toEqual(found);
  },
);

test('title of a deleted shot is on the new one where all others were deleted after the last one was dragged to the front', () => {
  const editor = openCut({
    main: inRow(videoClip, 6, 'a', 'b', 'c'),
    overlay: [track('titles', [textClip('title', { at: 7, length: 2 })])],
  });
  for (const edit of [remove('b'), drag('c', 0), remove('a'), remove('c'), add('six', 0)]) edit(editor);
  expect(tracksOf(editor).overlay.flatMap(spans)).toEqual(['title 1-3']);
});
