import { expect, test } from 'vitest';
import { cutSpeechText, dashScopeLength, endsSentence, sentencesOf, spokenSeconds } from './speechText';

test('a long text is cut behind its sentences, and nothing of it is lost', () => {
  const sentence = '海边的猫在等一封信。';
  const text = sentence.repeat(12);
  const pieces = cutSpeechText(text, 50);
  expect(pieces.join('')).toBe(text);
  expect(pieces).toHaveLength(6);
  for (const piece of pieces) expect(piece.endsWith('。')).toBe(true);
  const unbroken = '𠮷'.repeat(30);
  expect(cutSpeechText(unbroken, 20).join('')).toBe(unbroken);
  expect(cutSpeechText(unbroken, 20).every(piece => dashScopeLength(piece) <= 20)).toBe(true);
});

test.each([
  ['你好。今天讲三件事！', ['你好。', '今天讲三件事！']],
  [
    'It is 3.5 m. See tavrel.com, Dr. Li. So do I. Yes',
    ['It is 3.5 m. See tavrel.com, Dr. Li.', ' So do I.', ' Yes'],
  ],
  ['1. 早睡。\n2. 早起。', ['1. 早睡。', '\n', '2. 早起。']],
])('sentences of %s', (text, sentences) => {
  expect(sentencesOf(text)).toEqual(sentences);
  expect(sentences.map(endsSentence)).toEqual(sentences.map(sentence => !sentence.endsWith('Yes')));
});

test('a text takes as long to say as its words, in Chinese and in English', () => {
  expect(spokenSeconds('好'.repeat(500))).toBeCloseTo(120);
  // 150 words a minute.
  const minute = spokenSeconds('The colour of the sea is lovely today, I think. '.repeat(15));
  expect(Math.abs(minute - 60)).toBeLessThan(10);
});
