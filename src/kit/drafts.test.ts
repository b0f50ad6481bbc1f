/*
 * Checks which drafts give way: old ones when many are stored, and a waiting one when the store
 * holds a later one.
 */
import { stubSettingsStore } from '@tests/builders/settingsStore';
import { expect, onTestFinished, test, vi } from 'vitest';
import { settingsPrefixes } from '@/common/settings';
import { drafts } from './drafts';

test('drawings leave the other settings room: the oldest of them go, and no words', () => {
  const stored = stubSettingsStore();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const write = (place: string, length: number) => {
    drafts.write(place, '-'.repeat(length));
    // Longer than the pause of 300 ms, so each draft is stored before the next, with its own time.
    vi.advanceTimersByTime(1000);
  };
  write('words', 100);
  // At 16 large drafts the 4 oldest go before the next is stored, so at most 16 × 150,000 =
  // 2,400,000 characters of drawings stay.
  for (let index = 0; index < 40; index++) write(`drawing/${index}`, 150_000);
  expect([...stored.values()].join('').length).toBeLessThan(3_000_000);
  const isKept = (place: string) => drafts.read(place, '') !== '';
  expect(['words', 'drawing/0', 'drawing/39'].map(isKept)).toEqual([true, false, true]);
  // At 200 stored drafts the 50 oldest of the largest kind go, here the lights.
  for (let picture = 0; picture < 250; picture++) write(`light/${picture}`, 10);
  expect(['words', 'drawing/39', 'light/0', 'light/249'].map(isKept)).toEqual([true, true, false, true]);
});

test('what is too long to be stored gives way to what another window has stored since', () => {
  const stored = stubSettingsStore();
  drafts.write('form', '-'.repeat(300_000));
  drafts.storeNow();
  stored.set(`${settingsPrefixes.draft}/form`, JSON.stringify({ at: Date.now() + 1, value: 'later' }));
  expect(drafts.read('form', '')).toBe('later');
  // The waiting draft is no longer the latest, so this drops it.
  drafts.storeNow();
  expect(drafts.unstored()).toEqual([]);
});
