/*
 * Checks how the words heard in the parts of a recording come together on one clock, and which
 * failures the caller gets to see. The parts are given as a list in which a text is what was heard
 * and an Error is how that part failed.
 */
import { expect, test } from 'vitest';
import { emptyTranscriptError } from '@/models/transcription/transcript';
import { transcribeTimelineAudio } from './transcribe';

/** What is heard in each part of 100 s. */
const transcribeParts = (parts: (string | Error)[], apiKey = 'k') =>
  transcribeTimelineAudio(
    { bytes: new ArrayBuffer(1), mimeType: 'audio/wav', filename: 'timeline.wav' },
    {
      getCredentials: () => ({ baseUrl: 'https://gateway.test', apiKey }),
      // The part at index 2 starts at 200 s, so a word heard 1 s into it is expected at 201 s.
      split: async audio => parts.map((_, at) => ({ audio, offsetSec: at * 100, durationSec: 100 })),
      async transcribe({ sourceUrl }) {
        // The number in the address counts parts from one, the list from zero.
        const text = parts[Number(/\d+/.exec(sourceUrl)) - 1];
        if (typeof text !== 'string') throw text;
        return { segments: [{ text, start: 1, end: 2 }] };
      },
    },
  );

test('the parts are joined on the clock of the cut, and one without speech is no failure', async () => {
  expect((await transcribeParts(['甲', emptyTranscriptError(), '乙'])).segments).toEqual([
    { text: '甲', start: 1, end: 2 },
    { text: '乙', start: 201, end: 202 },
  ]);
});

test.each([
  [[emptyTranscriptError()], 'k', '没有识别到人声'],
  [['甲', new Error('余额不足')], 'k', '余额不足'],
  [['甲'], '', '转写服务未配置'],
])('a recognition that brings nothing whole says why (%#)', (parts, apiKey, message) =>
  expect(transcribeParts(parts, apiKey)).rejects.toThrow(message),
);
