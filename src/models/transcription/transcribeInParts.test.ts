import { expect, test } from 'vitest';
import { order } from '../../../tests/builders/paidOrder';
import { transcribeInParts } from './transcribeInParts';
import { emptyTranscriptError } from './transcript';

/** Hears the texts in parts of 100 s; answers how to, and which parts were paid for. */
function recogniser(texts: (string | Error)[]) {
  const asked: string[] = [];
  const hear = () =>
    transcribeInParts(
      { baseUrl: 'https://gateway.test', apiKey: 'k', order, audio: new Blob(), name: 'voice' },
      {
        // The bytes differ by part and by number of parts ("3:0", "1:0"), because heard parts are
        // remembered by content across calls and tests.
        split: async () =>
          texts.map((_, at) => ({
            audio: new Blob([`${texts.length}:${at}`]),
            offsetSec: at * 100,
            durationSec: 100,
          })),
        async transcribe({ sourceUrl }) {
          asked.push(sourceUrl);
          // "voice-part2.wav" gives 2, so index 1. The list is read at each call, which lets a
          // test change an entry between tries.
          const text = texts[Number(/\d+/.exec(sourceUrl)) - 1];
          if (typeof text !== 'string') throw text;
          return { segments: [{ text, start: 1, end: 2 }] };
        },
      },
    );
  return { asked, hear };
}

test('the parts are joined on one clock, and the next try pays only for what failed', async () => {
  const texts = ['甲', emptyTranscriptError(), new Error('余额不足')];
  const { asked, hear } = recogniser(texts);
  await expect(hear()).rejects.toThrow('余额不足');
  texts[2] = '丙';
  // The third part starts at 200 s, so its 1 to 2 becomes 201 to 202; the silent second part adds
  // nothing.
  expect((await hear()).segments).toEqual([
    { text: '甲', start: 1, end: 2 },
    { text: '丙', start: 201, end: 202 },
  ]);
  // They are asked all at once.
  expect(asked.toSorted()).toEqual([
    'voice-part1.wav',
    'voice-part2.wav',
    'voice-part3.wav',
    'voice-part3.wav',
  ]);
});

test('silence is said to be silence', () =>
  expect(recogniser([emptyTranscriptError()]).hear()).rejects.toThrow('没有识别到人声'));
