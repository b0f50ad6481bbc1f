export interface Range {
  min: number;
  max: number;
  /** Any value when absent. */
  step?: number;
}

const pxPerStep = 10;

/** What one step adds where a value is changed by keys or by dragging. */
function stepOf({ step }: Range): number {
  return step && step > 0 ? step : 1;
}

export function stepBy(value: number, key: 'ArrowUp' | 'ArrowDown', range: Range): number {
  return fitToRange(value + (key === 'ArrowUp' ? 1 : -1) * stepOf(range), range);
}

/** How many digits stand after the point of a step. */
export function decimalsOf(step: number | undefined): number {
  if (!step || step <= 0 || step >= 1) return 0;
  const [digits = '', exponent = '0'] = String(step).split('e-');
  return (digits.split('.')[1]?.length ?? 0) + Number(exponent);
}

/** The nearest value that the range allows; steps count from its minimum. */
export function fitToRange(value: number, { min, max, step }: Range): number {
  const clamp = (number: number) => Math.min(Math.max(number, min), Math.max(min, max));
  if (!step || step <= 0) return clamp(value);
  const snapped = min + Math.round((clamp(value) - min) / step) * step;
  // Sums of fractions such as 0.1 + 0.2 carry digits that nobody entered.
  return clamp(Number(snapped.toFixed(10)));
}

/** The value after the pointer was dragged sideways: half a step counts as one to the right, as none to the left. */
export function dragValue(start: number, travel: number, range: Range): number {
  return fitToRange(start + Math.round(travel / pxPerStep) * stepOf(range), range);
}

/** Where a value lies between both ends, from 0 to 1. */
export function shareOf(value: number, { min, max }: Range): number {
  return max <= min ? 0 : (Math.min(Math.max(value, min), max) - min) / (max - min);
}
