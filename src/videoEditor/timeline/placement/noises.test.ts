/*
 * Checks which sounds other than speech go with the shots under them and which stay, as a song
 * under the whole film does. The sounds get a speech value below zero, then shots are added,
 * trimmed or dragged, and the audio is compared as spans in seconds. The same noise can go or stay
 * depending on what else is heard beside it, so the cases differ mostly in their other sounds.
 */
import {
  audioClip,
  imageClip,
  inRow,
  mediaAsset,
  seconds,
  spans,
  track,
  videoClip,
} from '@tests/builders/cut';
import { add, drag, dragTogether, type Edit, trimTail } from '@tests/builders/mainEdits';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { expect, test } from 'vitest';
import { waveformSummaryCache } from '../../media/waveform/waveformSummaryCache';
import { addMedia } from '../edits/addMedia';

// Each sound ends 2 s before its shot. The new shot of 3 s at 40 must take only the wind along, to
// 43, although sounds of 38 s are as long as many a song.
test('the long sounds of long shots go with these when one comes between them', () => {
  waveformSummaryCache.speech.set('media:sound', -0.1);
  const shots = inRow(videoClip, 40, 'a', 'b');
  const sounds = ['rain', 'wind'].map((id, at) => audioClip(id, { at: at * 40, length: 38 }));
  const editor = openCut({ main: shots, audio: [track('sounds', sounds)] });
  add('new', 40)(editor);
  expect([tracksOf(editor).main, ...tracksOf(editor).audio].map(spans)).toEqual([
    ['a 0-40', 'new 40-43', 'b 43-83'],
    ['rain 0-38', 'wind 43-81'],
  ]);
});

/**
 * The film is eight shots of 5 s, so a, b and c are its first 15 s. Behind the other 25 s, a noise
 * that goes with them is heard from 25. With h drawn out to 6 s it is 26.
 */
const moveFirstPart = dragTogether(40, 'a', 'b', 'c');
test.each<[string, [id: string, at: number, length: number, take?: string][], string[], ...Edit[]]>([
  [
    'a noise beside the song of the film goes with it',
    [
      ['water', 0, 15],
      ['song', 0, 40],
    ],
    ['water 25-40', 'song 0-40'],
    moveFirstPart,
  ],
  [
    'a noise that was laid before the song goes with it',
    [['water', 0, 15]],
    ['water 26-41', 'song 0-40'],
    trimTail('h', 6),
    editor => void addMedia(editor, mediaAsset('song', { type: 'audio', duration: 40 }), 0),
    moveFirstPart,
  ],
  [
    'and back, both are as before, though the song ends before the film',
    [
      ['water', 0, 15],
      ['song', 0, 38],
    ],
    ['water 0-15', 'song 0-38'],
    moveFirstPart,
    dragTogether(0, 'a', 'b', 'c'),
  ],
  [
    'picture by picture, its noise is with it, too',
    [
      ['water', 0, 12],
      ['song', 0, 40],
    ],
    ['water 25-37', 'song 0-40'],
    ...['a', 'b', 'c'].map(id => drag(id, 40)),
  ],
  [
    'or only its first picture, and back, both are as before',
    [
      ['water', 0, 10],
      ['song', 0, 37],
    ],
    ['water 0-10', 'song 0-37'],
    drag('a', 40),
    drag('a', 0),
  ],
  ['an opening tune stays', [['tune', 0, 15]], ['tune 0-15'], moveFirstPart],
  [
    'an opening tune beside the sound of the film itself stays',
    [
      ['tune', 0, 15],
      ['film', 0, 40, 'a'],
    ],
    ['tune 0-15', 'film 0-40'],
    moveFirstPart,
  ],
  [
    'two songs beside the wind stay',
    [
      ['one', 0, 15],
      ['two', 15, 25],
      ['wind', 0, 40],
    ],
    ['one 0-15', 'two 15-40', 'wind 0-40'],
    moveFirstPart,
  ],
])('when the first part of a film is moved to the end, %s', (_name, sounds, expected, ...edits) => {
  for (const id of ['water', 'song', 'tune', 'film', 'one', 'two', 'wind'])
    waveformSummaryCache.speech.set(`media:${id}`, -0.1);
  // Each sound gets a track of its own, as they overlap, and the spans come back in the order of
  // the table.
  const editor = openCut({
    main: inRow(imageClip, 5, ...'abcdefgh'),
    audio: sounds.map(([id, at, length, take]) =>
      track(id, [audioClip(id, { mediaId: id, at, length, take })]),
    ),
  });
  for (const edit of edits) edit(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(expected);
});

// The wind begins 1 s before b and ends 1 s after it, so that it can fade over into its
// neighbours. It still belongs to b and must move by 3 s with it, while the rain, which reaches 1
// s into b, stays with a.
test('the noises of single shots go with these, also when they are faded over into one another', () => {
  const fades = { fadeIn: seconds(2), fadeOut: seconds(2) };
  for (const id of ['rain', 'wind', 'sea']) waveformSummaryCache.speech.set(`media:${id}`, -0.1);
  const noise = (mediaId: string, at: number, length: number) =>
    audioClip(mediaId, { mediaId, at, length, ...fades });
  const editor = openCut({
    main: inRow(videoClip, 20, 'a', 'b', 'c'),
    audio: [
      track('odd', [noise('rain', 0, 21), noise('sea', 39, 21)]),
      track('even', [noise('wind', 19, 22)]),
    ],
  });
  add('new', 20)(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['rain 0-21', 'sea 42-63', 'wind 22-44']);
});
