import { expect, test } from 'vitest';
import { normalizeMktClientConfig } from './clientConfig';
import { formatFen, formatRemaining, parseYuan, tidyPrice } from './formats';
import { analyseTopics, appendTopic, parseTopicTokens, removeTopic, topicAtCaret } from './topics';

const limits = { maxNameLen: 12, maxTopics: 5 };

test('topics of a text', () => {
  const starts = (text: string) =>
    parseTopicTokens(text, limits).tokens.map(({ start, name }) => [start, name]);
  expect(['a#b', '# b', 'b#', '##x', '#abcdefghijklmnop'].map(starts)).toEqual([
    [],
    [],
    [],
    [[1, 'x']],
    [[0, 'abcdefghijkl']],
  ]);
  expect(analyseTopics('#ＡＢＣ #abc', limits).count).toBe(1);
  expect(analyseTopics('#1 #2 #3 #4 #5 #6 #6', limits).overLimit).toEqual(['6']);
  expect([analyseTopics('#abcdefghijkl', limits), analyseTopics('#abcdefghijklm', limits)]).toMatchObject([
    { truncated: [] },
    { truncated: ['abcdefghijkl'] },
  ]);
  expect([topicAtCaret('x #', 3, limits), topicAtCaret('x#', 2, limits)]).toEqual([
    { start: 2, end: 3, name: '', overLimit: false },
    undefined,
  ]);
});

test('adding and removing a topic', () => {
  expect(['hello  ', 'line\n', '#Cat', ''].map(text => appendTopic(text, 'cat', limits))).toEqual([
    'hello #cat',
    'line\n#cat',
    '#Cat',
    '#cat',
  ]);
  expect(['a #x b', '#x b', 'a #x', '#x\n#x y'].map(text => removeTopic(text, 'x', limits))).toEqual([
    'a b',
    'b',
    'a',
    '\n y',
  ]);
});

test('a rule of the marketplace that makes no sense takes its default', () => {
  const given = { platform_fee_rate: 1.2, topic_max_per_template: 8, auction_duration_unit: 'week' };
  expect(normalizeMktClientConfig(given)).toMatchObject({
    platform_fee_rate: 0.2,
    topic_max_per_template: 8,
    auction_duration_unit: 'day',
  });
});

test('amounts, rates and times as the user reads them', () => {
  expect([123456, 5, -50].map(formatFen)).toEqual(['¥1,234.56', '¥0.05', '-¥0.50']);
  expect(['1.15', ' 3 ', '13,5', '１,３５０。5', '0', '1.234', 'x'].map(parseYuan)).toEqual([
    115,
    300,
    1350,
    135_050,
    undefined,
    undefined,
    undefined,
  ]);
  // Each key counts for itself: a comma may still turn out to part thousands.
  const typed = [...'1,350.999'].reduce((text, key) => tidyPrice(text + key), '');
  expect(parseYuan(typed)).toBe(135_099);
  expect(['1 350', '¥1350', '￥ 1,350.00 元'].map(text => parseYuan(tidyPrice(text)))).toEqual(
    Array(3).fill(135_000),
  );
  expect([90_061_000, 3_599_999, 59_000, 0, Number.NaN].map(formatRemaining)).toEqual([
    '1 天 1 小时',
    '59 分 59 秒',
    '59 秒',
    '已结束',
    '—',
  ]);
});
