import { canonicalJson } from '@/common/canonicalJson';
import { isRecord, recordsIn } from '@/common/isRecord';
import type { Fields } from '../records';

/** These functions read fields that models have written, and give all readers the same rules. */

function finiteNumber(value: unknown): number | undefined {
  if (typeof value !== 'number' && typeof value !== 'string') return undefined;
  if (typeof value === 'string' && value.trim() === '') return undefined;
  const number = Number(value);
  return Number.isFinite(number) ? number : undefined;
}

/** A time in whole milliseconds; nothing when there is none. */
export function timeValue(value: unknown): number | undefined {
  const time = finiteNumber(value);
  return time === undefined ? undefined : Math.round(time);
}

/** The start and end of a shot or phase; nothing when they are missing or invalid. */
export function confirmedSpan({ start_ms, end_ms }: Fields): [start: number, end: number] | undefined {
  const [start, end] = [timeValue(start_ms), timeValue(end_ms)];
  return start === undefined || end === undefined || end <= start ? undefined : [start, end];
}

/** As `timeValue`, but accepts only whole numbers from 0 on. Used for subtitles. */
export function strictTimeValue(value: unknown): number | undefined {
  const time = finiteNumber(value);
  return time !== undefined && Number.isInteger(time) && time >= 0 ? time : undefined;
}

/** A number, or the fallback where there is none. */
export const numberOr = (value: unknown, fallback: number): number => finiteNumber(value) ?? fallback;

/** The trimmed text, or a number as text; the empty text for anything else. */
export const textOf = (value: unknown): string =>
  typeof value === 'string' ? value.trim() : typeof value === 'number' ? String(value) : '';

export { recordsIn };

/** A list's texts, trimmed, without the empty ones. */
export const textsIn = (list: unknown): string[] =>
  Array.isArray(list) ? list.map(textOf).filter(text => text !== '') : [];

export const isEmptyValue = (value: unknown): boolean =>
  value === undefined ||
  value === null ||
  value === '' ||
  (Array.isArray(value) && value.length === 0) ||
  (isRecord(value) && Object.keys(value).length === 0);

/** Gives missing fields their defaults. Existing fields stay, whatever their value is. */
export function setDefaults(fields: Fields, defaults: Fields): void {
  for (const [name, value] of Object.entries(defaults)) {
    if (fields[name] === undefined) fields[name] = structuredClone(value);
  }
}

/** A single value counts as a list of one. */
export const listOf = (value: unknown): unknown[] =>
  Array.isArray(value) ? value : isEmptyValue(value) ? [] : [value];

/** Each time once, the earliest first. */
export const sortedTimes = (times: Iterable<number>): number[] =>
  [...new Set(times)].sort((one, other) => one - other);

/** Each value once, in the order of their first appearance. */
export function withoutRepeats<Value>(values: readonly Value[]): Value[] {
  const seen = new Set<string>();
  return values.filter(value => seen.size < seen.add(canonicalJson(value)).size);
}

/** Adds a text to a list field if the list doesn't have it yet. A missing list is created. */
export function addText(fields: Fields, name: string, text: string): void {
  const texts = Array.isArray(fields[name]) ? fields[name] : [];
  if (!texts.includes(text)) fields[name] = [...texts, text];
}

export const addSubtitleUncertainty = (fields: Fields, text: string): void =>
  addText(fields, 'subtitle_uncertainties', text);

/** Formats a number with up to six significant digits, as all times in seconds are written. */
export function formatSignificant(value: number): string {
  if (!Number.isFinite(value)) return String(value);
  if (value === 0) return '0';
  const exponent = Math.floor(Math.log10(Math.abs(value)));
  const trimmed = (digits: string) => (digits.includes('.') ? digits.replace(/\.?0+$/, '') : digits);
  if (exponent >= -4 && exponent < 6) return trimmed(value.toFixed(Math.max(0, 5 - exponent)));
  const [mantissa = '', power = ''] = value.toExponential(5).split('e');
  return `${trimmed(mantissa)}e${power.slice(0, 1)}${power.slice(1).padStart(2, '0')}`;
}

export const secondsText = (ms: number): string => formatSignificant(ms / 1000);

/** A span in seconds: "1.5-3". */
export const spanText = (startMs: number, endMs: number): string =>
  `${secondsText(startMs)}-${secondsText(endMs)}`;

/** The seconds of a span in milliseconds, to two decimals. */
export const estimatedSeconds = (startMs: number, endMs: number): number =>
  Math.round((endMs - startMs) / 10) / 100;
