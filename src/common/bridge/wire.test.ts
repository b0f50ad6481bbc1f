import { expect, test } from 'vitest';
import { decodeMessage, encodeMessage } from './wire';

const bytes = (...values: number[]) => Uint8Array.from(values);
const travel = (args: unknown[]) => {
  const message = decodeMessage(encodeMessage({ call: 1, channel: 'x', args })) as { args: unknown[] };
  return message.args;
};

test('bytes, and undefined between arguments, arrive where they were', () => {
  const image = { name: '图', parts: [bytes(1, 2), { data: bytes(3).buffer }], empty: bytes() };
  expect(travel(['a', undefined, image, null])).toEqual([
    'a',
    undefined,
    { name: '图', parts: [bytes(1, 2), { data: bytes(3) }], empty: bytes() },
    null,
  ]);
  expect(image.parts[0]).toEqual(bytes(1, 2));
});

test('a view sends its own part of the buffer only', () => {
  expect(travel([bytes(1, 2, 3, 4).subarray(1, 3)])).toEqual([bytes(2, 3)]);
});

function frame(head: unknown, ...tail: number[]) {
  const text = new TextEncoder().encode(JSON.stringify(head));
  return bytes(0, 0, 0, text.length, ...text, ...tail);
}

test.each([
  ['a gap in the shared prototype', frame([{}, [[['__proto__', 'polluted'], 1]]], 1)],
  ['a gap at an unknown place', frame([{ args: [] }, [[['args', 4], 1]]], 1)],
  ['more bytes than there are', frame([{ args: [null] }, [[['args', 0], 9]]], 1)],
  ['a negative length', frame([{ args: [null] }, [[['args', 0], -9]]], 1)],
  ['a head that is cut off', bytes(0, 0, 1, 0, 91)],
  ['nothing', bytes()],
])('%s is refused', (_, malformed) => {
  expect(() => decodeMessage(malformed)).toThrow();
  expect({}).not.toHaveProperty('polluted');
});
