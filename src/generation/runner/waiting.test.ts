/*
 * Checks the tracker that merges the progress of a node's slots, and the duration estimate learned
 * from finished runs. Fake timers move the clock, so waits of minutes and hours pass at once.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createProgressTracker } from './generationProgress';
import { expectedDuration, noteDuration } from './modelDurations';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('shows one progress for the slots of a node, which never goes back, and learns how long the model takes', () => {
  const progress = createProgressTracker(() => Date.now());
  for (const id of ['n-idx-0', 'n-idx-1']) progress.begin(id, 'image', { model: 'm' });
  progress.setPhase('n-idx-0', { kind: 'upload', done: 1, total: 2 });
  expect(progress.readNode('n')).toEqual({ pct: 0, label: '上传参考素材 1/2' });
  // While nothing has changed, the very same object must come back, not just an equal one.
  expect(progress.readNode('n')).toBe(progress.readNode('n'));
  progress.noteServerPct('n-idx-0', 80);
  progress.drop('n-idx-1');
  expect(progress.readNode('n')?.pct).toBe(80);

  vi.advanceTimersByTime(90_000);
  progress.markDone('n-idx-0');
  progress.clearNode('n');
  expect(progress.readNode('n')).toBeUndefined();
  progress.begin('n', 'image', { model: 'm' });
  // The 90,000 ms that passed before markDone are now the estimate for this model, hence 1 minute
  // 30 seconds.
  expect(progress.readNode('n')?.eta).toBe('预计还需 ~1 分 30 秒');
  vi.advanceTimersByTime(3_600_000);
  expect(progress.readNode('n')).toMatchObject({ pct: 95, eta: '已超预计，仍在等待' });
});

it('an estimate follows a model that has become much slower, and not a night’s sleep', () => {
  noteDuration('slower', 3_000);
  for (let run = 0; run < 15; run++) noteDuration('slower', 60_000);
  expect(expectedDuration('slower')).toBeGreaterThan(50_000);
  // One run of eight hours must not lift the estimate to 60,000 ms or beyond.
  noteDuration('slower', 8 * 3_600_000);
  expect(expectedDuration('slower')).toBeLessThan(60_000);
});
