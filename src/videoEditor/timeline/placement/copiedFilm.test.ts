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
import { copyTo, type Edit, remove, splitAll } from '@tests/builders/mainEdits';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { add, openSpoken, setLength } from '@tests/builders/spokenFilm';
import { expect, test } from 'vitest';
import type { EditorCore } from '../../core/EditorCore';
import { waveformSummaryCache } from '../../media/waveform/waveformSummaryCache';
import { type ElementWithTrack, listElements } from '../../model/tracks';
import { addMedia } from '../edits/addMedia';

const removeCopied =
  (name: string): Edit =>
  editor => {
    const copies = listElements(tracksOf(editor)).filter(({ element }) => element.startTime >= seconds(20));
    editor.timeline.deleteElements({ elements: copies.filter(({ element }) => element.name === name) });
  };
test.each<[string, string, ...Edit[]]>([
  ['as it was', 'A 0-8.7'],
  ['with a picture exchanged', 'A 0-8.7', removeCopied('1'), add('new', 20)],
  [
    'with a speech laid anew',
    'new 0-6',
    removeCopied('A'),
    editor => void addMedia(editor, mediaAsset('new', { type: 'audio', duration: 6 }), seconds(20)),
  ],
])(
  'a copied film, %s, keeps its own speeches when the shots of the first one are deleted, whose speeches come behind it',
  (_name, first, ...edits) => {
    const editor = openSpoken();
    const originals = listElements(tracksOf(editor));
    copyTo(20)(editor);
    for (const edit of edits) edit(editor);
    const removeFirst = (type: string) =>
      editor.timeline.deleteElements({ elements: originals.filter(({ element }) => element.type === type) });
    removeFirst('image');
    const speeches = () =>
      spans(
        track(
          'all',
          tracksOf(editor).audio.flatMap(({ elements }) => elements),
        ),
      );
    const all = [first, 'B 10-14', 'C 15-18', 'A 20-28.7', 'B 28.7-32.7', 'C 32.7-35.7'];
    expect(speeches()).toEqual(all);
    removeFirst('audio');
    add('new', 10)(editor);
    expect(speeches()).toEqual([first, 'B 15-19', 'C 20-23']);
  },
);

test.each<[string, number, string, string, ...Edit[]]>([
  [
    'second',
    20,
    'A 0-8.7, B 10-14, C 15-18, A 20-28.7, B 30-34, C 35-38, A 40-48.7, B 48.7-52.7, C 52.7-55.7',
    'song 0-20, song 20-38, song 40-59',
  ],
  [
    'first, behind a logo,',
    5,
    'A 5-13.7, B 15-19, C 20-23, A 25-33.7, B 35-39, C 40-43, A 45-53.7, B 53.7-57.7, C 57.7-60.7',
    'song 5-24, song 25-43, song 45-65',
    add('logo', 0),
  ],
])(
  'of three films that were made from one, the others keep their own speeches and songs when the shots of the %s are deleted',
  (_name, from, speeches, songs, ...edits) => {
    waveformSummaryCache.speech.set('media:song', -0.1);
    const editor = openSpoken(track('songs', [audioClip('song', { mediaId: 'song', length: 20 })]));
    editor.selection.setSelectedElements({ elements: listElements(tracksOf(editor)) });
    editor.clipboard.copy();
    for (const [index, at] of [20, 40].entries()) {
      editor.clipboard.paste({ time: seconds(at) });
      const copy = tracksOf(editor).audio[1]?.elements.find(({ startTime }) => startTime === seconds(at));
      setLength(copy?.id ?? '', 19 - index, 'songs')(editor);
    }
    for (const edit of edits) edit(editor);
    const shots = listElements({ ...tracksOf(editor), overlay: [], audio: [] }).filter(
      ({ element: { startTime } }) => startTime >= seconds(from) && startTime < seconds(from + 20),
    );
    editor.timeline.deleteElements({ elements: shots });
    expect(tracksOf(editor).audio.map(each => spans(each).join(', '))).toEqual([speeches, songs]);
  },
);

test('the song of a copied film begins with all of it once the first one is deleted, also where it was cut', () => {
  waveformSummaryCache.speech.set('media:song', -0.1);
  const editor = openSpoken(track('songs', [audioClip('song', { mediaId: 'song', length: 20 })]));
  const originals = listElements(tracksOf(editor));
  copyTo(20)(editor);
  splitAll(23, 'songs')(editor);
  editor.timeline.deleteElements({ elements: originals });
  add('logo', 0)(editor);
  expect(tracksOf(editor).audio.slice(1).flatMap(spans)).toEqual(['song 0-3', 'song 3-20']);
});

test('two songs under a film are heard on when it is copied, and the pictures of the first one are deleted, in two goes; those of the copy come in their place', () => {
  for (const id of ['one', 'two']) waveformSummaryCache.speech.set(`media:${id}`, -0.1);
  const editor = openCut({
    assets: [
      mediaAsset('picture', { type: 'image' }),
      ...['one', 'two'].map(id => mediaAsset(id, { type: 'audio' })),
    ],
    main: inRow(imageClip, 10, 'a', 'b', 'c', 'd'),
    audio: [
      track('songs', [
        audioClip('one', { mediaId: 'one', length: 23 }),
        audioClip('two', { mediaId: 'two', at: 23, length: 17 }),
      ]),
    ],
  });
  copyTo(40)(editor);
  const removeFrom = (trackId: string, ...ids: string[]) =>
    editor.timeline.deleteElements({ elements: ids.map(elementId => ({ trackId, elementId })) });
  const songs = () => tracksOf(editor).audio.flatMap(spans);
  removeFrom('main', 'a', 'b');
  removeFrom('main', 'c', 'd');
  expect(songs()).toEqual(['one 0-23', 'two 23-40', 'one 40-63', 'two 63-80']);
  splitAll(4, 'main')(editor);
  removeFrom('songs', 'one');
  removeFrom('songs', 'two');
  expect(songs()).toEqual(['one 0-23', 'two 23-40']);
});

test('a song that begins behind the title picture stays there when shots are cut after its film was deleted before a copy', () => {
  waveformSummaryCache.speech.set('media:song', -0.1);
  const editor = openCut({
    assets: [mediaAsset('picture', { type: 'image' }), mediaAsset('song', { type: 'audio' })],
    main: inRow(imageClip, 5, 'title', 'a', 'b', 'c', 'd', 'e'),
    audio: [track('songs', [audioClip('song', { at: 5, length: 25, mediaId: 'song' })])],
  });
  const pictures = listElements(tracksOf(editor)).filter(({ element }) => element.type === 'image');
  copyTo(30)(editor);
  editor.timeline.deleteElements({ elements: pictures });
  const copies = listElements(tracksOf(editor)).filter(
    ({ element }) => element.type === 'audio' && element.id !== 'song',
  );
  editor.timeline.deleteElements({ elements: copies });
  for (const at of [12, 17, 22]) splitAll(at, 'main')(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['song 5-30']);
});

test.each([0, 1])(
  'when the pictures of a film are deleted before its copy, and row %d of the two that its titles fill then, the other one goes with the pictures, also reworded',
  at => {
    const editor = openCut({
      assets: [mediaAsset('picture', { type: 'image' })],
      main: inRow(imageClip, 5, 'a', 'b', 'c'),
      overlay: [track('titles', inRow(textClip, 5, 'A', 'B', 'C'))],
    });
    copyTo(15)(editor);
    editor.timeline.deleteElements({
      elements: ['a', 'b', 'c'].map(elementId => ({ trackId: 'main', elementId })),
    });
    const rows = () => tracksOf(editor).overlay;
    expect(rows().map(row => spans(row).join())).toEqual(Array(2).fill('A 0-5,B 5-10,C 10-15'));
    const [{ id: trackId = '', elements = [] } = {}, other] = [rows()[at], rows()[1 - at]];
    const [first] = other?.elements ?? [];
    const reworded = {
      trackId: other?.id ?? '',
      elementId: first?.id ?? '',
      patch: { params: { content: 'new' } },
    };
    editor.timeline.updateElements({ updates: [reworded] });
    editor.timeline.deleteElements({ elements: elements.map(({ id }) => ({ trackId, elementId: id })) });
    remove(tracksOf(editor).main.elements.find(({ name }) => name === 'a')?.id ?? '')(editor);
    expect(rows().flatMap(spans).toSorted()).toEqual(['A 0-5', 'B 0-5', 'C 5-10']);
  },
);

/** Drags things to a time, and the pictures among them down into the film. They keep their distances. */
function lower(editor: EditorCore, things: readonly ElementWithTrack[], to: number) {
  const by = seconds(to) - Math.min(...things.map(({ element }) => element.startTime));
  editor.timeline.moveElements({
    moves: things.map(({ elementId, element, trackId }) => ({
      elementId,
      sourceTrackId: trackId,
      targetTrackId: element.type === 'image' ? 'main' : trackId,
      newStartTime: element.startTime + by,
    })),
  });
}

test.each<[string, string, { copied?: RegExp; at?: number; to?: number; isAll?: boolean }]>([
  ['with all that was copied with it', 'B 10-15, Caption 1 10-12, Caption 2 12-14, title 11-13', {}],
  ['at another seam', 'B 15-20, Caption 1 15-17, Caption 2 17-19, title 16-18', { to: 15 }],
  ['at the beginning', 'B 0-5, Caption 1 0-2, Caption 2 2-4, title 1-3', { at: 0 }],
  ['in one selection', 'B 10-15, Caption 1 10-12, Caption 2 12-14, title 11-13', { isAll: true }],
  ['with its title', 'title 11-13', { copied: /^b$|title/ }],
  ['alone', '', { copied: /^b$/ }],
])(
  'a picture that was pasted above the film comes down into it %s, and the others keep their own',
  (_name, expected, { copied = /b/i, at = 10, to = at, isAll = false }) => {
    const editor = openCut({
      assets: [mediaAsset('picture', { type: 'image' }), mediaAsset('sound', { type: 'audio' })],
      main: inRow(imageClip, 5, 'a', 'b', 'c', 'd'),
      overlay: [
        track('titles', [textClip('title b', { name: 'title', at: 6, length: 2 })]),
        track('captions', [
          textClip('caption b', { name: 'Caption 1', at: 5, length: 2 }),
          textClip('note b', { name: 'Caption 2', at: 7, length: 2, isHandwritten: true }),
        ]),
      ],
      audio: [track('voice', inRow(audioClip, 5, 'A', 'B', 'C', 'D'))],
    });
    const originals = listElements(tracksOf(editor));
    const known = new Set(originals.map(({ elementId }) => elementId));
    const listCopies = () => listElements(tracksOf(editor)).filter(({ elementId }) => !known.has(elementId));
    copyTo(
      at,
      originals.filter(({ elementId }) => copied.test(elementId)),
    )(editor);
    const moved = listCopies().filter(({ element }) => isAll || element.type === 'image');
    lower(editor, moved, to);
    const things = listCopies().flatMap(({ element }) => (element.type === 'image' ? [] : element));
    expect(spans(track('copies', things)).toSorted().join(', ')).toBe(expected);
    const voices = tracksOf(editor).audio.flatMap(({ elements }) =>
      elements.filter(({ id }) => known.has(id)),
    );
    const starts = [0, 5, 10, 15].map(start => seconds(start < to ? start : start + 5));
    expect(voices.map(({ startTime }) => startTime)).toEqual(starts);
  },
);

test.each([
  ['behind it', 10],
  ['where they are', 5],
])(
  'two pictures that were pasted over the end of the film come down one after the other, %s, each with its own sentence',
  (_name, at) => {
    const editor = openCut({
      assets: [mediaAsset('picture', { type: 'image' }), mediaAsset('sound', { type: 'audio' })],
      main: inRow(imageClip, 5, 'a', 'b'),
      audio: [track('voice', inRow(audioClip, 5, 'A', 'B'))],
    });
    copyTo(5)(editor);
    const lowerCopy = (name: string, to: number) => {
      const above = listElements(tracksOf(editor)).filter(({ trackId }) => trackId !== 'main');
      lower(
        editor,
        above.filter(({ element }) => element.name === name),
        to,
      );
    };
    lowerCopy('a', at);
    lowerCopy('b', at + 5);
    const { main, audio } = tracksOf(editor);
    const pictures = spans(main).map(picture => picture.toUpperCase());
    expect(pictures).toHaveLength(4);
    expect(audio.flatMap(spans).toSorted()).toEqual(pictures.toSorted());
  },
);
