import { stepFractionDigits } from '../../../model/numbers';
import { limitDisplayedNumber, type NumberParamDefinition } from '../../../params/definitions';
import { formatNumber } from '../../../params/formatNumber';

/** The number that a text begins with, so that a unit may be typed along. */
export function parseDecimal(text: string): number | undefined {
  const value = Number.parseFloat(text);
  return Number.isFinite(value) ? value : undefined;
}

/** A param in percent shows its stored range as 0 to 100. */
function asShown(param: NumberParamDefinition): NumberParamDefinition {
  if (param.unit !== 'percent') return param;
  return { ...param, displayMultiplier: 100 / (param.max ?? 100), min: 0, max: 100, step: 1 };
}

export function formatParamNumber(param: NumberParamDefinition, value: number): string {
  const { displayMultiplier = 1, step } = asShown(param);
  return formatNumber({ value: value * displayMultiplier, maxFractionDigits: stepFractionDigits(step) });
}

/** The value to store for a text of the field. */
export function parseParamNumber(param: NumberParamDefinition, text: string): number | undefined {
  const shown = asShown(param);
  const value = parseDecimal(text);
  if (value === undefined) return undefined;
  const stored = limitDisplayedNumber(shown, value) / (shown.displayMultiplier ?? 1);
  return Number.isFinite(stored) ? Number(stored.toPrecision(15)) : undefined;
}
