import { expect, test } from 'vitest';
import {
  citedVoices,
  countScriptChars,
  fitInsertion,
  plainScript,
  scriptBodyOf,
  timeSpanProblems,
  tokenizeScript,
  voiceMention,
} from './plainScript';

const anna = voiceMention({ id: 'v1', name: '安娜@\n官方' });

test.each<[string, string, string]>([
  ['a chip is what the engine reads', `${anna}说[1:3]`, '@音频1说[1:3]'],
  ['a voice that the engine doesn’t get is nothing', voiceMention({ id: 'toString', name: 'b' }), ''],
  ['a span without times is nothing', 'a[:]b[:2]', 'ab[:2]'],
  ['at most one empty line', 'a\n\n\n\n\nb\n\nc', 'a\n\nb\n\nc'],
  ['what looks like markup is text', '<b>&lt; a@b.com', '<b>&lt; a@b.com'],
])('the plain script: %s', (_, script, plain) => {
  expect(plainScript(script, { v1: '@音频1' })).toBe(plain);
});

test('chips cover a script without gaps', () => {
  const script = `你好${anna}，[1.5:]再见[12]`;
  const tokens = tokenizeScript(script, true);
  expect(tokens.map(({ text }) => text).join('')).toBe(script);
  expect(tokens.map(token => token.mentionAssetId ?? token.timeSpan ?? token.text)).toEqual([
    '你好',
    'v1',
    '，',
    { start: '1.5', end: '' },
    '再见[12]',
  ]);
  expect(citedVoices(script)).toEqual(['v1']);
});

test('what is put in stops at the limit, and splits no character', () => {
  expect(countScriptChars('好😀a')).toBe(3);
  expect(fitInsertion('ab', '😀😀😀', 'c', { max: 5 })).toBe('😀😀');
  expect(fitInsertion(anna, '12', '', { max: 1 })).toBe('1');
});

test.each([
  [undefined, '[开心] 你好'],
  [{ speechMode: 'instruct', instruction: '开心' }, '你好'],
  [{ speechMode: 'instruct', instruction: '难过' }, '[开心] 你好'],
  [{ speechMode: 'instruct', instruction: '开心', bodyText: '' }, ''],
  [{ bodyText: 'x', dialogTurns: [{ text: 'a' }, { text: 'b' }] }, 'a\nb'],
])('the body of an entry with %j', (config, body) => {
  expect(scriptBodyOf({ text: '[开心] 你好', config })).toBe(body);
});

test('time spans are checked together', () => {
  expect(timeSpanProblems('[1:2][:3] [5:4.5]')).toBe(
    '时间戳「[:3]」没填开始时间；时间戳「[5:4.5]」的结束时间早于开始时间',
  );
});
