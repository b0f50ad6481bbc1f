import { expect, test } from 'vitest';
import { patchData } from './patchData';
import { previousResultOf, settlePreviousResult } from './previousResult';
import type { CanvasNodeData } from './records';

test.each<[string, CanvasNodeData, CanvasNodeData, object]>([
  ['one picture', {}, { image: 'new' }, { images: ['a', 'b', 'new'], selectedImageIndex: 2 }],
  ['an answer with two', { images: ['', ''] }, { 'images.1': 'new' }, { images: ['', 'new', 'a', 'b'] }],
  [
    'two orders',
    { images: ['c', 'd'], slotsPending: true },
    { slotsPending: undefined },
    { images: ['c', 'd', 'a', 'b'] },
  ],
])('pictures to choose from stay when their node is run again for %s', (_, loading, brought, expected) => {
  const before = { images: ['a', 'b'], selectedImageIndex: 1 };
  const data = { ...loading, previousResult: previousResultOf(before, loading) };
  const made = patchData(data, settlePreviousResult(data, { status: 'success', ...brought }));
  expect(made).toEqual({ status: 'success', ...expected });
});
