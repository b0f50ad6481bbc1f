/*
 * Runs jobs against real browser locks to show that a name admits one job at a time and that a
 * failed job frees it.
 */
import { expect, test } from 'vitest';
import { countLocked, withJobLock } from './jobLock';

test('jobs of one name run one after the other, also after a failure; others side by side', async () => {
  const told: string[] = [];
  let end = () => {};
  const first = withJobLock('node-1', async () => {
    told.push('first');
    await new Promise<void>(resolve => {
      end = resolve;
    });
    told.push('first fails');
    throw new Error('refused');
  });
  const second = withJobLock('node-1', async () => told.push('second'));
  await withJobLock('node-2', async () => told.push('other'));
  expect(told).toEqual(['first', 'other']);
  // The second job is waiting and not holding, so only the first is counted.
  expect(await countLocked('node-1')).toBe(1);
  end();
  await expect(first).rejects.toThrow('refused');
  await second;
  expect(told).toEqual(['first', 'other', 'first fails', 'second']);
});
