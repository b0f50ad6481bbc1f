import type { Range } from '@/kit/controls/range';
import { mapAxes, roundTo } from '../document/vectors';
import type { Vec3 } from '../records';

/** The rules of the inspector's numbers. Those of a slider are the kit's: kit/controls/range. */

const halfTurn = roundTo(Math.PI, 4);

/** They bound the sliders; a number that is typed counts as typed. */
export const transformSliderRanges = {
  position: { min: -20, max: 20, step: 0.1 },
  rotation: { min: -halfTurn, max: halfTurn, step: 0.0001 },
  scale: { min: 0.2, max: 3, step: 0.01 },
} as const satisfies Record<string, Range>;

/** Null for what is no number. An emptied field is 0. */
export function toFiniteNumber(value: unknown): number | null {
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}

export const decimalPlaces = (value: number | string | undefined) =>
  String(value ?? '').split('.')[1]?.length ?? 0;

/** Written with so many decimals, without zeros at the end. */
export const formatStepValue = (value: number, places: number) =>
  String(Number(value.toFixed(Math.min(places, 6))));

/** A field's text after so many steps of the arrow keys or of a drag. A bound that is missing doesn't apply. */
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
