import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { linkifyText } from './linkifyText';

test.each([
  ['', []],
  ['见 https://a.example/x?y=1.', ['https://a.example/x?y=1']],
  ['（http://a.example）和(https://b.example/c)，完', ['http://a.example', 'https://b.example/c']],
  ['javascript:alert(1) file:///etc', []],
])('"%s" keeps its text and links %j', async (text, links) => {
  const { container } = await render(<p>{linkifyText(text)}</p>);
  expect(container.textContent).toBe(text);
  expect([...container.querySelectorAll('a')].map(link => link.getAttribute('href'))).toEqual(links);
});
