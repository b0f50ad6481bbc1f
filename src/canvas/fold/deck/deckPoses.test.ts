import { expect, test } from 'vitest';
import { commitsSwipe, drawnCards, jumpTo } from './deckPoses';

test.each([
  [70, 150, true],
  [70, 400, false],
  [100, 2000, true],
  [50, 20, false],
])('a swipe of %i px in %i ms flips: %s', (distance, elapsedMs, flips) => {
  expect(commitsSwipe(distance, elapsedMs)).toBe(flips);
});

test('a jump goes the shorter way round', () => {
  expect([3, 4, 6].map(target => jumpTo(target, 0, 8).side)).toEqual([-1, -1, 1]);
});

test('no jump draws a card twice, and every jump draws its target', () => {
  for (let count = 2; count <= 6; count++) {
    for (let target = 0; target < count; target++) {
      if (target === 1) continue;
      const indexes = drawnCards(1, count, jumpTo(target, 1, count)).map(({ index }) => index);
      expect(indexes).toContain(target);
      expect(new Set(indexes).size).toBe(Math.min(3, count));
    }
  }
});
