import { expect, test } from 'vitest';
import { phoneOf } from './smsCode';

const typed = (text: string) => [...text].reduce((phone, key) => phoneOf(phone + key), '');

test.each([
  ['a number with its country', typed('+86 138 0013 8000'), '13800138000'],
  ['one with its country as it is dialled', typed('008613800138000'), '13800138000'],
  ['one that is pasted', phoneOf('+86 138-0013-8000'), '13800138000'],
  ['one that has lost its first digit', phoneOf('8600138000'), '8600138000'],
])('%s', (_, phone, expected) => {
  expect(phone).toBe(expected);
});
