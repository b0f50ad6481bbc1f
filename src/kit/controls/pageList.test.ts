import { expect, test } from 'vitest';
import { listPages } from './pageList';

test.each([
  [5, 10, '1 2 3 4 5 6 7 gap 10'],
  [1, 10, '1 2 3 gap 10'],
  [9, 10, '1 gap 7 8 9 10'],
  [6, 11, '1 gap 4 5 6 7 8 gap 11'],
  [1, 1, '1'],
])('page %d of %d lists %s', (current, pages, list) => {
  expect(listPages(current, pages).join(' ')).toBe(list);
});
