import { isFilledText } from '@/common/texts';
import type { GenerationParams } from './generationParams';

/** Small rules that every upstream body shares. */

/** The references that a request really has, in their order. */
export interface ReferenceLists {
  images: string[];
  videos: string[];
  audios: string[];
}

const texts = (list: readonly string[] | undefined) => (list ?? []).filter(isFilledText);

export function referencesOf(
  request: Pick<GenerationParams, 'referenceImages' | 'referenceVideos' | 'referenceAudios'>,
): ReferenceLists {
  return {
    images: texts(request.referenceImages),
    videos: texts(request.referenceVideos),
    audios: texts(request.referenceAudios),
  };
}

/** A whole number of seconds between two limits; `absent` when the request names none. */
export function durationWithin(
  duration: number | undefined,
  [shortest, longest]: readonly [number, number],
  absent = 5,
): number {
  const seconds = typeof duration === 'number' && Number.isFinite(duration) ? Math.round(duration) : absent;
  return Math.min(longest, Math.max(shortest, seconds));
}

/** The offered value next to the asked one; on a tie the one that stands first. */
export function nearestOf(offered: readonly number[], asked: number): number {
  return offered.reduce((best, value) => (Math.abs(value - asked) < Math.abs(best - asked) ? value : best));
}

/** A seed that fixes the result; nothing for a random one. */
export function seedOf(seed: number | undefined, largest = Number.MAX_SAFE_INTEGER): number | undefined {
  const whole = typeof seed === 'number' && Number.isFinite(seed) ? Math.round(seed) : -1;
  return whole >= 0 && whole <= largest ? whole : undefined;
}

/** The asked ratio; nothing when the upstream is to choose. */
export function ratioOf(ratio: string | undefined): string | undefined {
  const asked = ratio?.trim();
  return asked && asked.toLowerCase() !== 'auto' ? asked : undefined;
}

/** The value when the upstream takes it, else the fall-back. */
export function oneOf<Value extends string>(
  accepted: readonly Value[],
  value: string | undefined,
  fallback: Value,
): Value {
  return accepted.find(known => known === value) ?? fallback;
}

/** The video size in lower case: "720p". */
export function lowerSize(size: string | undefined): string | undefined {
  return size?.trim().toLowerCase() || undefined;
}

/** The list, unless it is empty: upstreams refuse empty lists. */
export function nonEmpty<Item>(list: readonly Item[], limit = list.length): Item[] | undefined {
  const kept = list.slice(0, limit);
  return kept.length > 0 ? kept : undefined;
}

/** Tells the gateway for how many seconds of source video it bills. */
export function inputSecondsHeader(seconds: number | undefined): Record<string, string> | undefined {
  return seconds !== undefined && seconds > 0 ? { 'X-Input-Video-Seconds': String(seconds) } : undefined;
}

/** Checks a value that a body can't do without. The user reads `missing` when it isn't there. */
export function required<Value>(value: Value | undefined, missing: string): Value {
  if (!value) throw new Error(missing);
  return value;
}
