import { expect, test } from 'vitest';
import { noChoices } from '@/console/options/records';
import { paramsOf, setParam, suffixWithAngle } from './params';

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

test('the panel opens with what the console has chosen now', () => {
  const suffix = (suffixPrompt: string) => ({ prefixSuffix: { prefixPrompt: '', suffixPrompt } });
  const chosen = { ...noChoices, style: 'its own', ...suffix('柔光，侧面视图') };
  expect(paramsOf(chosen)).toMatchObject({ style: 'its own', viewMode: '', viewAngle: 1 });
  expect(suffixWithAngle('柔光', paramsOf({ ...chosen, ...suffix('柔光') }))).toBe('柔光');
});

test('an empty choice leaves no key', () => {
  expect(setParam({ style: 'a', viewAngle: 0 }, 'style', '')).toEqual({ viewAngle: 0 });
});
