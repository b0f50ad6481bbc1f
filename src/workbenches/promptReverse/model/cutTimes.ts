import type { Fields } from '../records';
import { timeValue } from './values';

/** How far a time may lie from the cut that its model means. Some models count in whole seconds. */
const reachOf = (time: number) => (time % 1000 === 0 ? 500 : 300);

function moveTime(value: unknown, cuts: readonly number[]): unknown {
  const time = timeValue(value);
  if (time === undefined) return value;
  const offset = (cut: number) => Math.abs(cut - time);
  const [nearest] = cuts.filter(cut => offset(cut) <= reachOf(time)).sort((a, b) => offset(a) - offset(b));
  return nearest ?? value;
}

/**
 * Moves times beside a cut onto it. Models round their times, and what reaches over a cut by a millisecond would belong
 * to both shots. What lies beside a cut altogether is left out. The film's start and end count as cuts.
 */
export const moveToCuts = (entries: readonly Fields[], cuts: readonly number[]): Fields[] =>
  entries
    .map(entry => ({
      ...entry,
      start_ms: moveTime(entry.start_ms, cuts),
      end_ms: moveTime(entry.end_ms, cuts),
    }))
    .filter(({ start_ms, end_ms }) => start_ms !== end_ms || !cuts.some(cut => cut === start_ms));
