import { expect, test } from 'vitest';
import type { CanvasNode } from '@/canvas/model/records';
import { mendNodes } from './mendNodes';

const place = { x: 1, y: 2 };
const mend = (data: object, fields = {}) =>
  mendNodes([{ id: 'a', type: 'UNIVERSAL', position: place, data, ...fields } as CanvasNode])[0];

test.each([
  [
    { prompt: 5, errorMessage: 404, name: { a: 1 } },
    { prompt: '5', errorMessage: '404' },
  ],
  [{ video: 5, audio: [], image: true, thumbnail: {} }, {}],
  [
    { images: ['a', 7], refImages: 'a', references: [null, { imageUrl: 3 }] },
    { images: ['a', ''], references: [{ imageUrl: '3' }] },
  ],
  [{ mode: 'constructor', status: 1, progress: '5', feedbackQr: 'x', previousResult: 'x' }, {}],
  [{ image: 'data:image/svg+xml,<svg/>' }, {}],
])('fields of the wrong type become what they say or go: %j', (given, mended) => {
  expect(mend(given)?.data).toEqual(mended);
});

test('a frame that can’t be measured and an id that every object has are replaced', () => {
  const node = mend({ prompt: 'x' }, { id: 'constructor', width: 'wide', style: 'red' });
  expect(node).toEqual({ id: expect.any(String), type: 'UNIVERSAL', position: place, data: { prompt: 'x' } });
  expect(node?.id).not.toBe('constructor');
});

test('sound nodes come back as they are', () => {
  const data = { mode: 'IMAGE', images: ['asset://a', ''], references: [{ nodeId: 'b' }], progress: 5 };
  const nodes = [{ id: 'a', type: 'UNIVERSAL', position: place, data, width: 3 }] as CanvasNode[];
  expect(mendNodes(nodes)).toBe(nodes);
});
