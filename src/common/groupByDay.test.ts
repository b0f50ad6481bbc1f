import { expect, it } from 'vitest';
import { groupByDay } from './groupByDay';

it('counts days from midnight, and the future as today', () => {
  const at = (day: number, hour: number, minute = 0) => ({
    updatedAt: new Date(2030, 4, day, hour, minute).getTime(),
  });
  expect(groupByDay([at(9, 23, 59), at(1, 12), at(12, 8), at(8, 23)], at(10, 0, 1).updatedAt)).toEqual([
    { bucket: '今天', items: [at(12, 8)] },
    { bucket: '昨天', items: [at(9, 23, 59)] },
    { bucket: '更早', items: [at(8, 23), at(1, 12)] },
  ]);
});
