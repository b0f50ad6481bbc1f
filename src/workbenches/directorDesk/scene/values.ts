import type { Range } from '@/kit/controls/range';
import { mapAxes, roundTo } from '../document/vectors';
import type { Vec3 } from '../records';

/** The rules for numbers in the inspector. Those of its sliders are in kit/controls/range. */

const halfTurn = roundTo(Math.PI, 4);

/** The sliders' ranges. Typed numbers may lie outside. */
export const transformSliderRanges = {
  position: { min: -20, max: 20, step: 0.1 },
  rotation: { min: -halfTurn, max: halfTurn, step: 0.0001 },
  scale: { min: 0.2, max: 3, step: 0.01 },
} as const satisfies Record<string, Range>;

/** Reads a number from a field; null if there is none. An emptied field counts as 0. */
export function toFiniteNumber(value: unknown): number | null {
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}

export const decimalPlaces = (value: number | string | undefined) =>
  String(value ?? '').split('.')[1]?.length ?? 0;

/** Writes a number with at most so many decimals. */
export const formatStepValue = (value: number, places: number) =>
  String(Number(value.toFixed(Math.min(places, 6))));

/** A field's text after some steps of the arrow keys or of a drag. `min` and `max` apply if given. */
export function steppedValue(
  value: number | string,
  steps: number,
  { step, min = -Infinity, max = Infinity }: Partial<Range> = {},
): string {
  const next = (toFiniteNumber(value) ?? 0) + steps * (step && step > 0 ? step : 1);
  const places = Math.max(decimalPlaces(step), decimalPlaces(value));
  return formatStepValue(Math.min(Math.max(next, min), max), places);
}

/** The vector with one of its numbers replaced. */
export const replaceAt = (vector: Vec3, index: 0 | 1 | 2, value: number): Vec3 =>
  mapAxes(vector, (present, axis) => (axis === index ? value : present));
