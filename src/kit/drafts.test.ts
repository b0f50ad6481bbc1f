import { stubSettingsStore } from '@tests/builders/settingsStore';
import { expect, onTestFinished, test, vi } from 'vitest';
import { drafts } from './drafts';

test('drawings leave the other settings room: the oldest of them go, and no words', () => {
  const stored = stubSettingsStore();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const write = (place: string, length: number) => {
    drafts.write(place, '-'.repeat(length));
    vi.advanceTimersByTime(1000);
  };
  write('words', 100);
  for (let index = 0; index < 40; index++) write(`drawing ${index}`, 150_000);
  expect([...stored.values()].join('').length).toBeLessThan(3_000_000);
  const isKept = (place: string) => drafts.read(place, '') !== '';
  expect(['words', 'drawing 0', 'drawing 39'].map(isKept)).toEqual([true, false, true]);
});
