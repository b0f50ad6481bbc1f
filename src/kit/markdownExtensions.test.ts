import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import Markdown from 'react-markdown';
import { expect, test } from 'vitest';
import { markdownExtensions } from './markdownExtensions';

const show = (text: string) =>
  renderToStaticMarkup(createElement(Markdown, { remarkPlugins: markdownExtensions }, text));

test.each([
  ['官网是 https://example.com，里面有教程。', ['https://example.com']],
  ['https://a.test、https://b.test/x、www.c.test。', ['https://a.test', 'https://b.test/x', 'www.c.test']],
  ['请访问https://a.test看看（https://b.test）', ['https://a.test', 'https://b.test']],
  ['**官网https://a.test，很好**，谢谢', ['https://a.test']],
  ['https://a.test/wiki/电影 https://a.test/a_(b)', ['https://a.test/wiki/电影', 'https://a.test/a_(b)']],
  [
    '(https://a.test/a?x=1#z), https://a.test/__a__.html',
    ['https://a.test/a?x=1#z', 'https://a.test/__a__.html'],
  ],
  ['<https://a.test/（甲）> me@a.test，谢谢', ['https://a.test/（甲）', 'me@a.test']],
  ['[见 https://a.test/x](https://b.test) `https://a.test` awww.cool', ['见 https://a.test/x']],
])('the links in %s', (text, links) => {
  const shown = show(text);
  expect([...shown.matchAll(/<a [^>]*>(.*?)<\/a>/g)].map(([, words]) => words)).toEqual(links);
  expect(shown).not.toContain('**');
});

test('a star that multiplies is none of two around a word', () => {
  expect(show('原价*0.8*2，第*1*名')).toBe('<p>原价*0.8*2，第<em>1</em>名</p>');
});

test('data without a blank are no address, and keep nobody waiting', () => {
  const data = 'w/h/'.repeat(20_000);
  expect(show(data)).toBe(`<p>${data}</p>`);
});
