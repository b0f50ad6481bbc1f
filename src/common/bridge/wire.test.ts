/*
 * Sends messages through `encodeMessage` and `createMessageReader` without a socket, to check that
 * values, byte views and split frames arrive whole. The last table feeds the reader handwritten
 * frames that must make it throw.
 */
import { expect, test } from 'vitest';
import { createMessageReader, encodeMessage } from './wire';

const bytes = (...values: number[]) => Uint8Array.from(values);
/**
 * Comes back empty when the reader never hands on a message, so a lost frame fails the comparison.
 */
function travel(args: unknown[]): unknown[] {
  let message: { args: unknown[] } | undefined;
  const read = createMessageReader(received => {
    message = received as { args: unknown[] };
  });
  for (const frame of encodeMessage({ call: 1, channel: 'x', args })) read(frame);
  return message?.args ?? [];
}

test('bytes, and undefined between arguments, arrive where they were', () => {
  const image = { name: '图', parts: [bytes(1, 2), { data: bytes(3).buffer }], empty: bytes() };
  expect(travel(['a', undefined, image, null])).toEqual([
    'a',
    undefined,
    { name: '图', parts: [bytes(1, 2), { data: bytes(3) }], empty: bytes() },
    null,
  ]);
  // Encoding puts null where bytes stood, but in a copy; the sender's own object must keep its
  // bytes.
  expect(image.parts[0]).toEqual(bytes(1, 2));
});

test('a view sends its own part of the buffer only', () => {
  expect(travel([bytes(1, 2, 3, 4).subarray(1, 3)])).toEqual([bytes(2, 3)]);
});

test('bytes that come in several frames are put together', () => {
  const received: unknown[] = [];
  // The text announces lengths 3 and 2, so the reader joins [1, 2] with [3], then [4] with [5].
  const [text = ''] = encodeMessage({ channel: 'x', args: [bytes(1, 2, 3), bytes(4, 5)] });
  [text, bytes(1, 2), bytes(3), bytes(4), bytes(5)].forEach(
    createMessageReader(message => received.push(message)),
  );
  expect(received).toEqual([{ channel: 'x', args: [bytes(1, 2, 3), bytes(4, 5)] }]);
});

// The unknown place fails only at its bytes frame: index 4 isn't in the empty list.
test.each<[string, (string | Uint8Array)[]]>([
  ['a gap in the shared prototype', ['[{},[[["__proto__","polluted"],"undefined"]]]']],
  ['a gap at an unknown place', ['[{"args":[]},[[["args",4],"bytes"]]]', bytes(1)]],
  ['bytes that nothing announced', [bytes(1)]],
  ['a list that is no message', ['[]']],
  ['no JSON', ['{']],
])('%s is refused', (_, frames) => {
  const read = createMessageReader(() => {});
  expect(() => frames.forEach(read)).toThrow();
  expect({}).not.toHaveProperty('polluted');
});
