import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTooltipTimer, type TooltipPhase } from './tooltipTimer';

beforeEach(() => {
  vi.useFakeTimers();
  // Later than every hiding of the tests before.
  vi.advanceTimersByTime(10_000);
});
afterEach(() => vi.useRealTimers());

function tooltip() {
  let phase: TooltipPhase = 'hidden';
  const timer = createTooltipTimer(next => {
    phase = next;
  });
  const phaseAfter = (ms: number) => {
    vi.advanceTimersByTime(ms);
    return phase;
  };
  return { ...timer, phaseAfter };
}

test('shows after its delay, fades, and goes', () => {
  const { show, leave, phaseAfter } = tooltip();
  show(600);
  expect(phaseAfter(599)).toBe('hidden');
  expect(phaseAfter(1)).toBe('visible');
  leave(false);
  expect(phaseAfter(119)).toBe('exiting');
  leave(false);
  expect(phaseAfter(1)).toBe('hidden');
});

test('shows at once within 400 ms after any other went', () => {
  const [first, second, third] = [tooltip(), tooltip(), tooltip()];
  first.show(0);
  first.phaseAfter(0);
  first.hide();
  vi.advanceTimersByTime(399);
  second.show(600);
  expect(second.phaseAfter(0)).toBe('visible');
  second.hide();
  vi.advanceTimersByTime(400);
  third.show(600);
  expect(third.phaseAfter(0)).toBe('hidden');
  third.stop();
});

test('waits for a pointer that is on its way into it, counted from when it left', () => {
  const { show, leave, phaseAfter } = tooltip();
  show(0);
  phaseAfter(0);
  leave(true);
  phaseAfter(100);
  leave(true);
  expect(phaseAfter(49)).toBe('visible');
  show(0);
  expect(phaseAfter(1000)).toBe('visible');
  leave(true);
  expect(phaseAfter(150)).toBe('exiting');
});

test('never shows when the pointer left during the delay', () => {
  const { show, leave, phaseAfter } = tooltip();
  show(600);
  phaseAfter(300);
  leave(true);
  expect(phaseAfter(1000)).toBe('hidden');
});
