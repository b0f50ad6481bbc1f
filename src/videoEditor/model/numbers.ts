import { clamp } from '@/common/numbers';

export { clamp };

export function greatestCommonDivisor(a: number, b: number): number {
  return b ? greatestCommonDivisor(b, a % b) : a;
}

export function lerp(from: number, to: number, progress: number): number {
  return from + (to - from) * progress;
}

/** How many fraction digits a step has: 2 for 0.05. */
export function stepFractionDigits(step: number): number {
  const [digits = '', exponent = '0'] = step.toExponential().split('e');
  return clamp((digits.split('.')[1]?.length ?? 0) - Number(exponent), 0, 20);
}

/** The nearest multiple of the step, without binary residue (0.3, not 0.30000000000000004). */
export function roundToStep(value: number, step?: number): number {
  if (!step || step < 0) return value;
  return Number((Math.round(value / step) * step).toFixed(stepFractionDigits(step))) + 0;
}
