import { expect, test } from 'vitest';
import { cuesOf, subtitleText } from './wordCues';

/** Words that follow each other, each 200 ms long. A number is a silence in ms. */
function spoken(...parts: (string | number)[]) {
  let at = 0;
  return parts.flatMap(part => {
    if (typeof part === 'number') {
      at += part;
      return [];
    }
    at += 200;
    return { word: part, begin_time: at - 200, end_time: at };
  });
}

test.each([
  ['a sentence', spoken('你', '好', '。', '再', '见'), ['你好。', '再见']],
  ['a silence', spoken('你', 800, '好'), ['你', '好']],
  [
    'a full line, but not before its comma',
    spoken(...'一二三四五六七八九十一二三四五六', '，', '七'),
    ['一二三四五六七八九十一二三四五六，', '七'],
  ],
  [
    'a sentence that is hardly longer than a line',
    spoken(...'他站在门口等了很久也没有等到那封信。'),
    ['他站在门口等了很久也没有等到那封信。'],
  ],
  ['Latin words', spoken('Hello', 'world', '!', 'Bye'), ['Hello world!', 'Bye']],
])('a line ends with %s', (_, words, lines) => {
  const cues = cuesOf(words);
  expect(cues.map(({ text }) => text)).toEqual(lines);
  expect([cues[0]?.start, cues.at(-1)?.end]).toEqual([0, words.at(-1)?.end_time]);
});

test('a line ends where the text has a sign, though the engine times the words alone', () => {
  const timestamps = spoken(...'你好今天真安静是啊你也来');
  const lines = (text: string) =>
    subtitleText({ text, timestamps, duration: 0 }, 'srt')
      .split('\n')
      .filter((_, at) => at % 4 === 2);
  expect(lines('你好，今天真安静\n是啊！你也来？')).toEqual(['你好，今天真安静', '是啊！', '你也来？']);
  const english = 'Hello everyone. Today I show “3.5” tools. They are free.';
  const words = english.match(/[\w.]*\w/g) ?? [];
  expect(subtitleText({ text: english, timestamps: spoken(...words), duration: 0 }, 'srt')).toMatch(
    /\nHello everyone\.\n[\s\S]*\nToday I show “3\.5” tools\.\n[\s\S]*\nThey are free\.\n/,
  );
  const numbers = 'iPhone 17 卖 99.9 元\n今天是2026年';
  const characters = numbers.match(/[^. \n]/g) ?? [];
  expect(subtitleText({ text: numbers, timestamps: spoken(...characters), duration: 0 }, 'srt')).toMatch(
    /\niPhone 17 卖 99\.9 元\n[\s\S]*\n今天是2026年\n/,
  );
  // Some engines time the signs, too.
  expect(subtitleText({ text: numbers, timestamps: spoken(...numbers), duration: 0 }, 'srt')).toContain(
    '99.9',
  );
  const quoted = '“有人吗？”她问（声音很轻）。\n\n……《灯塔》里没有灯。“没有。”——';
  for (const text of [quoted, quoted.replace(/[“”]/g, '"')]) {
    for (const words of [text.match(/\p{L}/gu) ?? [], text.match(/\S/g) ?? []]) {
      expect(subtitleText({ text, timestamps: spoken(...words), duration: 0 }, 'srt')).toMatch(
        /\n["“]有人吗？["”]\n[\s\S]*\n她问（声音很轻）。\n[\s\S]*\n……《灯塔》里没有灯。\n[\s\S]*\n["“]没有。["”]——\n/,
      );
    }
  }
  // Another text, or none, changes nothing.
  expect(lines('别的话。')).toEqual(lines(''));
  expect(subtitleText({ text: '别的话', timestamps: spoken(...'你好。'), duration: 0 }, 'srt')).toContain(
    '你好。',
  );
});

test.each([
  ['今晚下单的朋友每人再送杯子限前100名大家快来抢购吧先到先得', /100名/],
  ['双肩包只要¥79.9，装得下5~8个饭盒，25℃也不闷。', /¥79\.9，[\s\S]*5~8个[\s\S]*25℃也/],
  ['太好了❤️！下一句', /太好了❤️！\n/],
  ['The town wakes slowly in the cold morning', /in the cold\n[\s\S]*\nmorning\n/],
])('words and numbers stay whole, and signs that nobody says stay: %s', (text, shown) => {
  const timestamps = spoken(...(text.match(/[\p{L}\p{N}]/gu) ?? []));
  expect(subtitleText({ text, timestamps, duration: 0 }, 'srt')).toMatch(shown);
});

test('both formats', () => {
  const data = {
    text: '',
    timestamps: [{ word: 'a<b', begin_time: 3_661_001, end_time: 3_661_500 }],
    duration: 0,
  };
  expect(subtitleText(data, 'srt')).toBe('1\n01:01:01,001 --> 01:01:01,500\na<b\n');
  expect(subtitleText(data, 'vtt')).toBe('WEBVTT\n\n1\n01:01:01.001 --> 01:01:01.500\na&lt;b\n');
});
