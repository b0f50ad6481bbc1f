import { expect, test } from 'vitest';
import { setParam, suffixWithAngle } from './params';

test.each([
  ['', { viewAngle: 1 }, '侧面视图'],
  ['柔光', { viewAngle: 3 }, '柔光，俯视图'],
  ['柔光，俯视图', { viewAngle: 0 }, '柔光，正面视图'],
  ['柔光，俯视图', { viewAngle: -1 }, '柔光'],
  ['俯视图', { viewAngle: 2, viewMode: '三视图' }, ''],
  ['柔光', {}, '柔光'],
])('the suffix "%s" with %o', (suffix, params, expected) => {
  expect(suffixWithAngle(suffix, params)).toBe(expected);
});

test('an empty choice leaves no key', () => {
  expect(setParam({ style: 'a', viewAngle: 0 }, 'style', '')).toEqual({ viewAngle: 0 });
});
