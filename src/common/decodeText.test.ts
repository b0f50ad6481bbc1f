/*
 * Checks that the encoding is found from the bytes alone, with and without a byte order mark.
 */
import { expect, test } from 'vitest';
import { decodeText } from './decodeText';

const utf8 = (text: string) => new TextEncoder().encode(text);
const haibian = '海边';

// Byte 4 lies inside the second character: two replacement marks against three readable
// characters, so the text stays UTF-8.
test.each([
  ['UTF-8', utf8('海边的猫'), '海边的猫'],
  ['UTF-8 with a damaged character', utf8('海边的猫').with(4, 0x20), /^海.*的猫$/],
  ['GBK', Uint8Array.of(0xba, 0xa3, 0xb1, 0xdf), haibian],
  ['UTF-16, big endian', Uint8Array.of(0xfe, 0xff, 0x6d, 0x77, 0x8f, 0xb9), haibian],
  ['UTF-16, little endian', Uint8Array.of(0xff, 0xfe, 0x77, 0x6d, 0xb9, 0x8f), haibian],
  ['ASCII', utf8('cat'), 'cat'],
])('a text in %s', (_, bytes, text) => {
  expect(decodeText(bytes)).toMatch(text);
});
