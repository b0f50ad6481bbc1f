/*
 * Checks the readers of model answers by a round trip: random values are written out as sloppy
 * JSON, set between other text, and must come back unchanged. The value, its writing and its
 * surroundings draw from one seeded source, so the seed settles the whole case. Fixed cases then
 * cover answers without a finished object and slashes within single quotes.
 */
import { seededRandom } from '@tests/builders/seededRandom';
import { expect, it } from 'vitest';
import { listInAnswer, objectInAnswer } from './answerJson';

const pieces = [
  '门口的招牌写着"兰州拉面"，灯亮着',
  '写着"5折"的店',
  '他说："走吧"',
  '"出口"在左边',
  '第一行\n第二行',
  '一只 {猫} 与 [狗]',
  '反斜杠 \\ 与\t制表符',
  '雨夜',
  '',
];

/**
 * Writes JSON as models do: quotes and line feeds within a text aren't always escaped, a comma may be missing or too many,
 * and remarks stand behind some lines.
 */
function written(value: unknown, random: () => number): string {
  const pick = (items: readonly string[]) => items[Math.floor(random() * items.length)] ?? '';
  const end = () => pick(['', '', '', '', '', '', ',', ' // 见"序幕" [1']);
  // `reduce` has no starting value here and would throw on an empty list, so callers write `[]`
  // and `{}` themselves.
  const list = (items: readonly string[]) =>
    items.reduce((all, item) => {
      // A comma is left out only before a quote or bracket, where the reader can still tell that a
      // text has ended. Numbers, `true` and `null` keep theirs.
      const mayForget = /^["{[]/.test(item);
      return (
        all + pick([',\n', ',\n', ', // 见"序幕" {1\n', ' /* "待定" */,\n', mayForget ? '\n' : ', ']) + item
      );
    });
  if (Array.isArray(value)) {
    return value.length > 0 ? `[${list(value.map(item => written(item, random)))}${end()}\n]` : '[]';
  }
  if (typeof value === 'object' && value !== null) {
    const fields = Object.entries(value).map(([name, item]) => `"${name}": ${written(item, random)}`);
    return fields.length > 0 ? `{\n${list(fields)}${end()}\n}` : '{}';
  }
  const json = JSON.stringify(value);
  // About seven texts in ten lose the escapes of quotes and line feeds; backslashes and tabs stay
  // escaped. A piece with a backslash right before an `n` or a quote would be garbled here.
  return typeof value === 'string' && random() < 0.7
    ? `"${json.slice(1, -1).replaceAll('\\"', '"').replaceAll('\\n', '\n')}"`
    : json;
}

it('reads random answers to the letter, whatever stands around them', () => {
  for (let seed = 1; seed <= 2000; seed++) {
    const random = seededRandom(seed);
    const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item;
    // Depth falls by one per level and depth 0 gives only texts, so nesting ends.
    const make = (depth: number): unknown => {
      const count = Math.floor(random() * 4);
      const kind = depth > 0 ? pick(['text', 'text', 'number', 'list', 'object']) : 'text';
      if (kind === 'number') return pick([0, -2, 1.5, true, null]);
      if (kind === 'list') return Array.from({ length: count }, () => make(depth - 1));
      if (kind === 'text') return pick(pieces);
      return Object.fromEntries(Array.from({ length: count }, (_, at) => [`field_${at}`, make(depth - 1)]));
    };
    const object = { scene: make(2), shots: [make(2), make(1)], end: make(1) };
    // Some surroundings hold braces of their own. They are shorter than the object, so the longest
    // match is still the right one.
    const [before, after] = [
      pick(['', '好的：\n```json\n', '结果 {见 https://a.cn}：']),
      pick(['', '\n```', '\n（{备注} 可删）']),
    ];
    const answer = before + written(object, random) + after;
    expect(objectInAnswer(answer), answer).toEqual(object);
    const list = [object, make(1)];
    const listed = before + written(list, random) + after;
    expect(listInAnswer(listed), listed).toEqual(list);
  }
});

// The first two open an object that never closes: it isn't repaired into half an object. The last
// holds a list but no brace.
it.each(['{"a":[1,2', '{"a":1', '没有', '[1]'])('finds no object in %j', answer =>
  expect(objectInAnswer(answer)).toBeUndefined(),
);

// The reader knows only double quotes as text, so it looks for remarks in here too. `//` counts as
// one only behind a space, bracket, comma or double quote; here a colon, `n` and `格` stand before
// it.
it('takes no address, and nothing in other quotes, for a remark', () => {
  const answer = "好的 {'at': 'https://a.cn//b', 'line': '价格//元'}";
  expect(objectInAnswer(answer)).toEqual({ at: 'https://a.cn//b', line: '价格//元' });
});
