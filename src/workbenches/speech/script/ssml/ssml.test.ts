import { expect, test } from 'vitest';
import { multiplierScale, volumeScales } from './offsets';
import { phonemeTag, type SsmlParams, scriptToSsml, subTag, withoutMarkup } from './ssml';

test.each<[string, string, SsmlParams, string]>([
  ['what is usual is left out', '你好', { rate: 1, pitch: 1, volume: 50 }, '<speak>你好</speak>'],
  ['in order', '你好', { volume: 0, rate: 1.5 }, '<speak rate="1.5" volume="0">你好</speak>'],
  [
    'a value only where the effect has one',
    'a',
    { effect: 'robot', effectValue: '3' },
    '<speak effect="robot">a</speak>',
  ],
  [
    'eight gains',
    'a',
    { effect: 'eq', effectValue: '1 2 "' },
    '<speak effect="eq" effectValue="1 2 &quot;">a</speak>',
  ],
  ['a bare element goes as it is', ' <speak>a</speak>', {}, ' <speak>a</speak>'],
  ['and so does one that says something', '<speak rate="1.5">a</speak>', {}, '<speak rate="1.5">a</speak>'],
  ['the panel wins', '<speak rate="1.5">a</speak>', { pitch: 2 }, '<speak pitch="2">a</speak>'],
  [
    'signs that are no markup',
    'A & B &amp; 3 < 5<break time="1s"/>',
    {},
    '<speak>A &amp; B &amp; 3 &lt; 5<break time="1s"/></speak>',
  ],
])('speech markup: %s', (_, script, params, sent) => {
  expect(scriptToSsml(script, params)).toBe(sent);
});

test('without markup only the words are left', () => {
  const script = '一<break time="1s"/>二<sub alias="叁">三</sub>，a < b > c';
  expect(withoutMarkup(script)).toBe('一二三，a < b > c');
});

test('no value can break a tag', () => {
  expect(subTag('5" & <6', '五')).toBe('<sub alias="5&quot; &amp; &lt;6">五</sub>');
  expect(phonemeTag('py', 'hang2', '行')).toBe('<phoneme alphabet="py" ph="hang2">行</phoneme>');
});

test('the scales reach their ends and have the usual value in the middle', () => {
  const scales = [multiplierScale, volumeScales.ssml, volumeScales.loudness];
  expect(scales.map(({ toValue }) => [-10, 0, 10].map(toValue))).toEqual([
    [0.5, 1, 2],
    [0, 50, 100],
    [0, 60, 100],
  ]);
  for (const { toOffset, toValue } of scales) {
    for (let offset = -10; offset <= 10; offset++) expect(toOffset(toValue(offset)) + 0).toBe(offset);
  }
});
