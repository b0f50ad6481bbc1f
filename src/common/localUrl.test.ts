import { expect, test } from 'vitest';
import { base64DataUrlToBlob, localUrlToBlob } from './localUrl';

test('a data URL becomes its bytes, with blanks and escapes from wherever it was pasted', async () => {
  const blob = base64DataUrlToBlob('data:image/png;base64,AA%2B/ AAE%3D');
  expect(blob.type).toBe('image/png');
  expect([...new Uint8Array(await blob.arrayBuffer())]).toEqual([0, 15, 191, 0, 1]);
  const text = await localUrlToBlob('data:text/plain;charset=utf-8,a%20b');
  expect([await text.text(), text.type]).toEqual(['a b', 'text/plain']);
});

test.each([
  ['data:image/png;base64', 'Invalid base64 format: missing data part'],
  ['data:image/png;base64,AA', 'Invalid base64 data: too short or empty'],
  ['data:image/png;base64,AAAA...', 'Invalid base64 data: appears to be truncated'],
  ['data:image/png;base64,AA-_', 'Invalid base64 data: contains non-base64 characters'],
  ['data:image/png;base64,AAAAA', 'Failed to decode base64: '],
])('%s is refused, not decoded halfway', (url, message) => {
  expect(() => base64DataUrlToBlob(url)).toThrow(message);
});
