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
} from '@tests/builders/cut';
import type { Edit } from '@tests/builders/mainEdits';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { add, openSpoken, setLength } from '@tests/builders/spokenFilm';
import { expect, test } from 'vitest';
import { waveformSummaryCache } from '../../media/waveform/waveformSummaryCache';
import { type LibraryAudioElement, sortElements } from '../../model/elements';
import { listElements } from '../../model/tracks';
import { addMedia } from '../edits/addMedia';

const remove =
  (name: string): Edit =>
  editor => {
    const { main, audio } = tracksOf(editor);
    const elements = [main, ...audio].flatMap(({ id: trackId, elements }) =>
      elements.filter(element => element.name === name).map(({ id }) => ({ trackId, elementId: id })),
    );
    editor.timeline.deleteElements({ elements });
  };
const drag =
  (elementId: string, from: string, to: string, at: number): Edit =>
  ({ timeline }) =>
    timeline.moveElements({
      moves: [{ elementId, sourceTrackId: from, targetTrackId: to, newStartTime: seconds(at) }],
      createTracks: to === 'by hand' ? [{ id: to, type: 'audio', index: 3 }] : [],
    });
/** Through whatever is heard there. */
const cut =
  (at: number, retainSide?: 'right'): Edit =>
  editor => {
    const speech = tracksOf(editor).audio[0]?.elements.findLast(({ startTime }) => startTime < seconds(at));
    const elements = [{ trackId: 'voice', elementId: speech?.id ?? '' }];
    editor.timeline.splitElements({ elements, splitTime: seconds(at), retainSide });
  };
const select =
  (...names: string[]): Edit =>
  editor => {
    const elements = listElements(tracksOf(editor)).filter(({ element }) => names.includes(element.name));
    editor.selection.setSelectedElements({ elements });
  };
const duplicate =
  (...names: string[]): Edit =>
  editor => {
    select(...names)(editor);
    editor.timeline.duplicateElements({ elements: editor.selection.getSelectedElements() });
  };
const lock: Edit = ({ timeline }) => timeline.toggleTrackLock({ trackId: 'voice' });

test.each<[string, string[], ...Edit[]]>([
  ['the shot between them is deleted', ['A 0-8.7', 'B 8.7-12.7', 'C 12.7-15.7'], remove('2')],
  ['that shot is exchanged', ['A 0-8.7', 'B 11-15', 'C 16-19'], remove('2'), add('new', 5, 6)],
  ['it is exchanged for a short one', ['A 0-8.7', 'B 8.7-12.7', 'C 13-16'], remove('2'), add('new', 5, 3)],
  [
    'it is exchanged after the second was cut',
    ['A 0-8.7', 'B 10-12', 'B 12-14', 'C 15-18'],
    remove('2'),
    cut(10.7),
    add('new', 5),
  ],
  [
    'it is exchanged after a short piece was cut off the second',
    ['A 0-8.7', 'B 10-11.5', 'B 11.5-14', 'C 15-18'],
    remove('2'),
    cut(10.2),
    add('new', 5),
  ],
  [
    'it is exchanged after the beginning of the second was cut off',
    ['A 0-8.7', 'B 11.5-14', 'C 15-18'],
    remove('2'),
    cut(10.2),
    editor => {
      const [, first] =
        tracksOf(editor).audio[0]?.elements.toSorted((a, b) => a.startTime - b.startTime) ?? [];
      editor.timeline.deleteElements({ elements: [{ trackId: 'voice', elementId: first?.id ?? '' }] });
    },
    add('new', 5),
  ],
  [
    'it is deleted after a short piece was cut off the second',
    ['A 0-8.7', 'B 8.7-9.7', 'B 9.7-12.7', 'C 12.7-15.7'],
    cut(11),
    remove('2'),
  ],
  ['the shot of the first is deleted, and then the first', ['B 5-9', 'C 10-13'], remove('1'), remove('A')],
  [
    'the first gets shorter after the shot was deleted',
    ['A 0-6', 'B 6-10', 'C 10-13'],
    remove('2'),
    setLength('A', 6, 'voice'),
  ],
  [
    'the last one was cut without its shot, and a new one comes before all',
    ['A 5-13.7', 'B 15-19', 'C 20-21', 'C 21-23'],
    remove('4'),
    cut(16),
    add('new', 0),
  ],
  ['the shot between them gets shorter', ['A 0-8.7', 'B 8.7-12.7', 'C 12.7-15.7'], setLength('2', 1)],
  ['their own shots change places', ['A 5-13.7', 'B 0-4', 'C 15-18'], drag('3', 'main', 'main', 0)],
  [
    'the shot of the one that waits is exchanged',
    ['A 0-8.7', 'B 10-14', 'C 15-18'],
    remove('2'),
    remove('3'),
    add('new', 5),
    setLength('1', 10),
  ],
  [
    'one was laid over the other by hand',
    ['A 0-8.7', 'B 8-12', 'C 12-15'],
    drag('B', 'voice', 'by hand', 8),
    remove('2'),
  ],
  [
    'one was laid so, and their shots change places',
    ['A 5.5-14.2', 'B 1.5-5.5', 'C 15-18'],
    drag('B', 'voice', 'by hand', 6.5),
    drag('2', 'main', 'main', 0),
  ],
  [
    'one was laid so, and a shot comes between them and goes',
    ['A 0-8.7', 'B 8.7-12.7', 'C 15-18'],
    drag('B', 'voice', 'by hand', 5),
    add('new', 5),
    remove('new'),
  ],
  [
    'the second is made anew, so long that it lies over the next one',
    ['A 0-8.7', 'B 8.7-15.7', 'C 13.7-16.7'],
    remove('B'),
    editor => void addMedia(editor, mediaAsset('B', { type: 'audio', duration: 7 }), seconds(10)),
    remove('2'),
  ],
  [
    'the first is dragged away after the shot was deleted',
    ['A 30-38.7', 'B 5-9', 'C 10-13'],
    remove('2'),
    drag('A', 'voice', 'by hand', 30),
  ],
  [
    'the second was cut, and its first words are cut off while it waits',
    ['A 0-8.7', 'B 11-12.7', 'B 9.7-11', 'C 12.7-15.7'],
    remove('2'),
    cut(11),
    cut(9.7, 'right'),
  ],
  ['the first is deleted after the shot', ['B 5-9', 'C 10-13'], remove('2'), remove('A')],
  ['the shots change after that', ['B 4-8', 'C 9-12'], remove('2'), remove('A'), setLength('1', 4)],
  [
    'the first is made anew, as long as its shot',
    ['A 0-4', 'B 4-8', 'C 9-12'],
    remove('2'),
    remove('A'),
    editor => void addMedia(editor, mediaAsset('A', { type: 'audio', duration: 4 }), 0),
    setLength('1', 4),
  ],
  [
    'the track of the first is locked',
    ['A 0-8.7', 'B 8.7-12.7', 'C 15-18'],
    drag('B', 'voice', 'by hand', 10),
    lock,
    remove('2'),
  ],
  [
    'a shot is pasted behind the film together with its speech',
    ['A 0-8.7', 'B 18-22', 'C 10-18'],
    setLength('C', 8, 'voice'),
    editor => {
      select('3', 'B')(editor);
      editor.clipboard.copy();
      editor.timeline.deleteElements({ elements: editor.selection.getSelectedElements(), isCutOut: true });
      editor.clipboard.paste({ time: seconds(18) });
    },
  ],
  [
    'the first is played more and more slowly, and the shot of the second comes before it then',
    ['A 5-16.6', 'B 0-4', 'C 16.6-19.6'],
    ...[0.8, 0.75].map(
      (rate): Edit =>
        ({ timeline }) => {
          timeline.updateElementRetime({ trackId: 'voice', elementId: 'A', retime: { rate } });
        },
    ),
    drag('3', 'main', 'main', 0),
  ],
  [
    'the second was duplicated, and the shot before it is deleted',
    ['A 0-8.7', 'B 8.7-12.7', 'B 8.7-12.7', 'C 12.7-15.7'],
    duplicate('B'),
    remove('2'),
  ],
  [
    'one that waits is dragged together with its shot to where it has room',
    ['A 5-13.7', 'B 13.7-17.7', 'C 0-3'],
    remove('2'),
    ({ timeline }) =>
      timeline.moveElements({
        moves: [
          { elementId: '4', sourceTrackId: 'main', targetTrackId: 'main', newStartTime: 0 },
          { elementId: 'C', sourceTrackId: 'voice', targetTrackId: 'voice', newStartTime: seconds(2.7) },
        ],
      }),
  ],
  [
    'shots are duplicated together with their speeches',
    ['A 0-8.7', 'A 8.7-17.4', 'B 17.4-21.4', 'B 21.4-25.4', 'C 25.4-28.4'],
    duplicate('1', 'A', '3', 'B'),
  ],
  [
    'the beginning of a shot is cut off together with that of its speech',
    ['A 0-8.7', 'B 8.7-11.7', 'C 11.7-14.7'],
    remove('2'),
    editor => {
      select('3', 'B')(editor);
      const elements = editor.selection.getSelectedElements();
      editor.timeline.splitElements({ elements, splitTime: seconds(9.7), retainSide: 'right' });
    },
  ],
])('speeches never come to be heard at once when %s', (_name, expected, ...edits) => {
  waveformSummaryCache.speech.delete('media:sound');
  const editor = openSpoken();
  for (const edit of edits) edit(editor);
  expect(tracksOf(editor).audio.flatMap(spans).sort()).toEqual(expected);
});

test.each<[string, ...Edit[]]>([
  ['those before them are drawn out', setLength('3', 8.5), setLength('1', 9.5)],
  ['several are put in before them', add('new', 0, 3), add('new', 3, 6), add('new', 9, 5)],
  ['one that was drawn out is duplicated', setLength('2', 6), duplicate('2')],
  ['one is duplicated with its sentence', setLength('2', 6), duplicate('2', 'B')],
])(
  'sentences that were laid before there were pictures enough for them are still heard in their order when %s',
  (_name, ...edits) => {
    const editor = openCut({
      main: inRow(imageClip, 4, '1', '2', '3'),
      audio: [track('voice', inRow(audioClip, 4.9, 'A', 'B', 'C', 'D', 'E', 'F'))],
    });
    for (const edit of edits) edit(editor);
    const spoken = tracksOf(editor).audio.flatMap(({ elements }) => sortElements(elements));
    const laidFirst = spoken.filter(({ id, name }) => id === name);
    expect(laidFirst.map(({ id }) => id).join('')).toBe('ABCDEF');
  },
);

test('a speech that has waited, and was dragged elsewhere, is heard on when it is cut together with the picture there', () => {
  const editor = openSpoken();
  for (const edit of [remove('2'), remove('C'), drag('B', 'voice', 'voice', 11)]) edit(editor);
  const elements = [
    { trackId: 'main', elementId: '4' },
    { trackId: 'voice', elementId: 'B' },
  ];
  editor.timeline.splitElements({ elements, splitTime: seconds(13) });
  expect(tracksOf(editor).audio.map(spans)).toEqual([['A 0-8.7', 'B 11-13', 'B 13-15']]);
});

test('a speech that is cut out with its shot and pasted waits only where another is heard, with its captions', () => {
  const editor = openCut({
    assets: [mediaAsset('picture', { type: 'image' }), mediaAsset('sound', { type: 'audio' })],
    overlay: [track('captions', captionsAt([7, 1]))],
    main: [imageClip('1', { length: 6 }), imageClip('2', { at: 6 })],
    audio: [track('voice', [audioClip('A', { length: 6 }), audioClip('B', { at: 6, length: 3 })])],
  });
  setLength('1', 5)(editor);
  const placed = [0, 5].map(time => {
    select('2', 'B', 'Caption 1')(editor);
    const elements = editor.selection.getSelectedElements();
    editor.clipboard.copy();
    editor.timeline.deleteElements({ elements, isCutOut: true });
    editor.clipboard.paste({ time: seconds(time) });
    return [...tracksOf(editor).audio, ...tracksOf(editor).overlay].flatMap(spans);
  });
  expect(placed).toEqual([
    ['B 0-3', 'A 5-11', 'Caption 1 1-2'],
    ['A 0-6', 'B 6-9', 'Caption 1 7-8'],
  ]);
});

test('a caption that was written by hand for a speech waits with it, while a title stays with its picture', () => {
  const editor = openCut({
    overlay: [
      track('titles', [textClip('title', { at: 10, length: 3 })]),
      track('captions', [textClip('Caption 1', { at: 10.5, length: 2, isHandwritten: true })]),
    ],
    main: inRow(imageClip, 5, '1', '2', '3'),
    audio: [track('voice', [audioClip('A', { at: 5, length: 4.5 }), audioClip('B', { at: 10, length: 4 })])],
  });
  const placed = [setLength('2', 3), setLength('1', 7), setLength('2', 5), remove('B'), remove('1')].map(
    edit => {
      edit(editor);
      return [...tracksOf(editor).overlay, ...tracksOf(editor).audio].flatMap(spans);
    },
  );
  expect(placed).toEqual([
    ['title 8-11', 'Caption 1 10-12', 'A 5-9.5', 'B 9.5-13.5'],
    ['title 10-13', 'Caption 1 12-14', 'A 7-11.5', 'B 11.5-15.5'],
    ['title 12-15', 'Caption 1 12.5-14.5', 'A 7-11.5', 'B 12-16'],
    ['title 12-15', 'Caption 1 12.5-14.5', 'A 7-11.5'],
    ['title 5-8', 'Caption 1 5.5-7.5', 'A 0-4.5'],
  ]);
});

test('a caption that was written by hand for a speech goes with it when a slower one pushes it, and when it is dragged; one for the picture only waits with it', () => {
  const caption = (id: string, at: number, isBeforeSpeech = false) =>
    textClip(id, { at, length: 2, name: 'Caption 1', isHandwritten: true, isBeforeSpeech });
  const editor = openCut({
    overlay: [
      track('captions', [caption('of A', 0.5), caption('of B', 5.5)]),
      track('labels', [caption('label', 6, true)]),
    ],
    main: [imageClip('1', { length: 12 })],
    audio: [track('voice', [audioClip('A', { length: 5 }), audioClip('B', { at: 5, length: 4 })])],
  });
  const play = (rate: number) => () =>
    editor.timeline.updateElementRetime({ trackId: 'voice', elementId: 'A', retime: { rate } });
  const placed = [play(0.8), play(1), drag('B', 'voice', 'voice', 5.5), cut(6, 'right')].map(edit => {
    edit(editor);
    return [...tracksOf(editor).overlay, ...tracksOf(editor).audio].flatMap(spans);
  });
  expect(placed).toEqual([
    ['Caption 1 0.5-2.5', 'Caption 1 6.75-8.75', 'Caption 1 7.25-9.25', 'A 0-6.25', 'B 6.25-10.25'],
    ['Caption 1 0.5-2.5', 'Caption 1 5.5-7.5', 'Caption 1 6-8', 'A 0-5', 'B 5-9'],
    ['Caption 1 0.5-2.5', 'Caption 1 6-8', 'Caption 1 6-8', 'A 0-5', 'B 5.5-9.5'],
    ['Caption 1 0.5-2.5', 'Caption 1 6-8', 'Caption 1 6-8', 'A 0-5', 'B 6-9.5'],
  ]);
});

test('music that sounds like speech never waits for the speeches over it, nor these for it', () => {
  const editor = openCut({
    main: inRow(imageClip, 5, '1', '2', '3', '4', '5'),
    audio: [
      track('music', [audioClip('piano', { length: 14 }), audioClip('harp', { at: 15, length: 10 })]),
      track('voice', [audioClip('A', { at: 1, length: 3 }), audioClip('B', { at: 15, length: 4 })]),
    ],
  });
  remove('2')(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['piano 0-14', 'harp 14-24', 'A 1-4', 'B 10-14']);
});

test('speeches wait for the one that is heard, also with a muted take beside it', () => {
  const editor = openCut({
    main: inRow(imageClip, 5, '1', '2', '3'),
    audio: [
      track('voice', [audioClip('A', { length: 8.7 }), audioClip('B', { at: 10, length: 4 })]),
      track('earlier take', [audioClip('old', { length: 8 })], { muted: true }),
    ],
  });
  remove('2')(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['A 0-8.7', 'B 8.7-12.7', 'old 0-8']);
});

test('speeches beside the film make way for those on it, and come back', () => {
  const editor = openCut({
    main: inRow(imageClip, 5, '1', '2'),
    audio: [
      track('voice', [
        audioClip('A', { length: 3 }),
        audioClip('B', { at: 6, length: 8 }),
        audioClip('C', { at: 15, length: 3 }),
        audioClip('D', { at: 20, length: 3 }),
      ]),
    ],
  });
  add('new', 5)(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['A 0-3', 'B 11-19', 'C 19-22', 'D 22-25']);
  remove('new')(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['A 0-3', 'B 6-14', 'C 15-18', 'D 20-23']);
});

test('speeches keep the order of their shots when one of these gets too short for its own', () => {
  const editor = openCut({
    main: inRow(imageClip, 5, '1', '2', '3'),
    audio: [track('voice', [audioClip('A', { at: 8, length: 3 }), audioClip('B', { at: 11, length: 3 })])],
  });
  setLength('2', 1)(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['A 8-11', 'B 11-14']);
});

test('a speech that was cut stays together where its first words would find room before another one', () => {
  const editor = openCut({
    main: inRow(imageClip, 5, '1', '2', '3'),
    audio: [
      track('voice', [
        audioClip('A', { length: 6 }),
        audioClip('B', { at: 7, length: 3 }),
        audioClip('C', { at: 10.5, length: 4 }),
      ]),
    ],
  });
  cut(11)(editor);
  remove('2')(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['A 0-6', 'B 7-10', 'C 10-10.5', 'C 10.5-14']);
  // Without the breath behind them, too.
  setLength('C', 0.3, 'voice')(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['A 0-6', 'B 7-10', 'C 10-10.3', 'C 10.5-14']);
});

test.each<[string, string[], ...Edit[]]>([
  [
    'they wait for another speech',
    ['A 0-8.7', 'B 8.7-10.2', 'X 10.2-11.4', 'B 11.7-12.7', 'C 12.7-15.7'],
    remove('2'),
  ],
  ['that goes, too', ['B 5-6.5', 'X 6.5-7.7', 'B 8-9', 'C 10-13'], remove('2'), remove('A')],
])('words that were spoken anew stay between the others when %s', (_name, expected, ...edits) => {
  const editor = openSpoken(track('anew', [audioClip('X', { at: 11.5, length: 1.2, mediaId: 'X' })]));
  const { timeline } = editor;
  const elements = [{ trackId: 'voice', elementId: 'B' }];
  timeline.splitElements({ elements, splitTime: seconds(13) });
  timeline.splitElements({ elements, splitTime: seconds(11.5) });
  const old = tracksOf(editor).audio[0]?.elements.find(({ startTime }) => startTime === seconds(11.5));
  timeline.deleteElements({ elements: [{ trackId: 'voice', elementId: old?.id ?? '' }] });
  for (const edit of edits) edit(editor);
  const sounds = tracksOf(editor).audio.flatMap(({ elements }) => elements);
  expect(spans(track('all', sounds))).toEqual(expected);
});

test('short lines with captions wait for each other as well, while an effect stays at its moment of the picture', () => {
  const sounds = [
    audioClip('A', { at: 1, length: 1.5, mediaId: 'A' }),
    audioClip('B', { at: 6, length: 1.5, mediaId: 'B' }),
    audioClip('bang', { at: 8, length: 0.5, mediaId: 'bang' }),
  ];
  for (const { id } of sounds) waveformSummaryCache.speech.set(`media:${id}`, 0.1);
  const editor = openCut({
    assets: sounds.map(({ id }) => mediaAsset(id, { type: 'audio' })),
    main: inRow(imageClip, 5, '1', '2', '3'),
    overlay: [
      track(
        'captions',
        [1, 6].map(at => textClip(`${at}`, { name: 'Caption 1', at, length: 1.5 })),
      ),
    ],
    audio: [track('sounds', sounds)],
  });
  remove('1')(editor);
  expect(tracksOf(editor).audio.flatMap(spans).sort()).toEqual(['A 1-2.5', 'B 2.5-4', 'bang 3-3.5']);
});

test('the lines of a dialogue, cut out of one recording for each speaker, go with their own pictures', () => {
  waveformSummaryCache.speech.delete('media:sound');
  const line = (take: string, at: number, length: number, from: number) =>
    audioClip(`${take}${at}`, { take, at, length, trimStart: seconds(from), trimEnd: seconds(20) });
  const editor = openCut({
    main: [0, 3, 5, 8].map((at, index) => imageClip(`${index + 1}`, { at, length: [3, 2, 3, 3][index] })),
    audio: [
      track('voice', [
        line('A', 0.2, 2.5, 0),
        line('B', 3.3, 1.5, 0),
        line('A', 5.2, 2.5, 3),
        line('B', 8.3, 2, 2),
      ]),
    ],
  });
  remove('2')(editor);
  add('new', 3, 4)(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual([
    'A0.2 0.2-2.7',
    'B3.3 3.3-4.8',
    'A5.2 7.2-9.7',
    'B8.3 10.3-12.3',
  ]);
});

/** Cut where the pictures change. C was spoken anew. */
function openNarration(lengthOfC: number) {
  waveformSummaryCache.speech.set('media:sound', 0.1);
  const fourth = 10 + lengthOfC;
  const sentence = (id: string, at: number) =>
    audioClip(id, {
      take: 'narration',
      at,
      length: 5,
      trimStart: seconds(at),
      trimEnd: seconds(fourth - at),
    });
  const editor = openCut({
    assets: [mediaAsset('sound', { type: 'audio' })],
    main: [0, 5, 10, fourth].map((at, index) =>
      imageClip(`${index + 1}`, { at, length: at === 10 ? lengthOfC : 5 }),
    ),
    audio: [
      track('voice', [sentence('A', 0), sentence('B', 5), sentence('D', fourth)]),
      track('anew', [audioClip('C', { at: 10, length: lengthOfC })]),
    ],
  });
  return { editor, heard: () => tracksOf(editor).audio.flatMap(spans).sort() };
}

test('a sentence that is played more slowly pushes all behind it, also one that was spoken anew on another track', () => {
  const { editor, heard } = openNarration(5);
  const play = (rate: number) =>
    editor.timeline.updateElementRetime({ trackId: 'voice', elementId: 'A', retime: { rate } });
  play(0.8);
  expect(heard()).toEqual(['A 0-6.25', 'B 6.25-11.25', 'C 11.25-16.25', 'D 16.25-21.25']);
  play(1);
  expect(heard()).toEqual(['A 0-5', 'B 5-10', 'C 10-15', 'D 15-20']);
  play(0.8);
  drag('4', 'main', 'main', 0)(editor);
  expect(heard()).toEqual(['A 5-11.25', 'B 11.25-16.25', 'C 16.25-21.25', 'D 0-5']);
});

test.each<[string, number, string[], ...Edit[]]>([
  ['is short', 1.5, ['A 1.5-6.5', 'B 6.5-11.5', 'C 0-1.5', 'D 11.5-16.5']],
  [
    'comes before one that is longer than its picture',
    5,
    ['A 5-10', 'B 10-15', 'C 0-5', 'D 15-20'],
    setLength('4', 1.5),
    add('new', 16.5),
  ],
])(
  'a sentence that was spoken anew goes with its picture when it %s',
  (_name, length, expected, ...edits) => {
    const { editor, heard } = openNarration(length);
    for (const edit of [...edits, drag('3', 'main', 'main', 0)]) edit(editor);
    expect(heard()).toEqual(expected);
  },
);

test('noises from the library stay with their pictures when those under a voice are deleted, though they sound like words', () => {
  const noise = (id: string, at: number): LibraryAudioElement => {
    waveformSummaryCache.speech.set(`library:${id}`, 0.1);
    return { ...audioClip(id, { at, length: 3 }), sourceType: 'library', sourceUrl: id };
  };
  const editor = openCut({
    main: inRow(imageClip, 4, '1', '2', '3', '4'),
    audio: [track('voice', [audioClip('A', { length: 5 }), noise('bell', 8.5), noise('heart', 12.5)])],
  });
  select('1', '2')(editor);
  editor.timeline.deleteElements({ elements: editor.selection.getSelectedElements() });
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['A 0-5', 'bell 0.5-3.5', 'heart 4.5-7.5']);
});
