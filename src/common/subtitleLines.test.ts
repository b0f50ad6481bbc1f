import { expect, test } from 'vitest';
import { cutLongLine } from './subtitleLines';

test.each([
  [
    '大家好，今天我们来聊一聊怎么在一个月之内养成早睡早起的习惯，其实方法非常简单，只需要每天提前十分钟上床，把手机放在客厅里就可以了。',
    [
      '10.0-16.8 大家好，今天我们来聊一聊怎么在一个月之内养成',
      '16.8-22.0 早睡早起的习惯，其实方法非常简单，',
      '22.0-30.0 只需要每天提前十分钟上床，把手机放在客厅里就可以了。',
    ],
  ],
  [
    '没有标点的时候也不能把一个完整的词语从中间切开因为这样观众读起来会觉得非常别扭而且很难跟上画面',
    [
      '10.0-19.8 没有标点的时候也不能把一个完整的词语从中间切开',
      '19.8-30.0 因为这样观众读起来会觉得非常别扭而且很难跟上画面',
    ],
  ],
  [
    'The colour of the sea is lovely today, I think, and nobody in this town has ever asked why it changes so much.',
    [
      '10.0-16.9 The colour of the sea is lovely today,',
      '16.9-23.1 I think, and nobody in this town',
      '23.1-30.0 has ever asked why it changes so much.',
    ],
  ],
  ['一句不长的话，就让它完整地留在画面上。', ['10.0-30.0 一句不长的话，就让它完整地留在画面上。']],
])('%s', (text, lines) => {
  const cut = cutLongLine({ text, start: 10, end: 30 });
  expect(cut.map(line => `${line.start.toFixed(1)}-${line.end.toFixed(1)} ${line.text}`)).toEqual(lines);
});
