import { expect, test } from 'vitest';
import { evaluateMathExpression } from '@/kit/number/mathExpression';
import { formatNumber } from './formatNumber';

test.each([
  [{ value: 0.1 + 0.2 }, '0.3'],
  [{ value: 2, fractionDigits: 1 }, '2.0'],
  [{ value: 100.5, minFractionDigits: 2 }, '100.50'],
  [{ value: 1234.5678, maxFractionDigits: 2 }, '1234.57'],
  [{ value: -0.0000004 }, '0'],
  [{ value: -0.4, maxFractionDigits: 0 }, '0'],
  [{ value: -2.5, maxFractionDigits: 0 }, '-3'],
  [{ value: -0.25 }, '-0.25'],
  [{ value: 100, maxFractionDigits: 0, minFractionDigits: 2 }, '100'],
])('%j is written %s', (format, text) => {
  expect(formatNumber(format)).toBe(text);
});

test.each([
  ['2*(3+4)', 14],
  ['-(2+3)', -5],
  ['1+2*3', 7],
  ['8-2-1', 5],
  ['8/2/2', 2],
  ['2--3', 5],
  [' 5. ', 5],
  [' ', null],
  ['2 3', null],
  ['1)', null],
  [`${'9'.repeat(200)}*${'9'.repeat(200)}`, null],
])('expression %#', (text, result) => {
  expect(evaluateMathExpression(text)).toBe(result);
});

test.each([
  ['0/0', 'Division by zero'],
  ['+5', 'Unexpected token: PLUS'],
  ['(1+2', 'Missing closing parenthesis'],
  ['3*', 'Unexpected end of expression'],
  ['1.2.3', 'Invalid number: 1.2.3'],
  ['.5', 'Invalid character: .'],
  ['1e3', 'Invalid character: e'],
  ['１', 'Invalid character: １'],
])('%s is malformed', (text, message) => {
  expect(() => evaluateMathExpression(text)).toThrow(message);
});
