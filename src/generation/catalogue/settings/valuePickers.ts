/** Each picker takes a value that may be anything, since it was stored by another version, and answers a usable one. */
import type { CatalogModelConfig } from '../modelCatalog';

const maxCount = 4;

export const pickText = (value: unknown, fallback: string) =>
  (typeof value === 'string' && value.trim()) || fallback;

export const pickNumber = (value: unknown, fallback: number) =>
  typeof value === 'number' && Number.isFinite(value) ? value : fallback;

export const pickCount = (value: unknown) =>
  typeof value === 'number' && Number.isInteger(value) && value >= 1 && value <= maxCount ? value : 1;

/** Picks one of the options; the first stands for any other value. */
export const pickOption = <const Option>(value: unknown, ...options: [Option, ...Option[]]): Option =>
  options.find(option => option === value) ?? options[0];

/** A ratio or size as the list writes it. Without a list everything is taken. */
export function pickListed(
  value: unknown,
  supported: readonly string[] | undefined,
  fallback: string,
): string {
  const text = pickText(value, '');
  if (!text || !supported?.length) return text || fallback;
  if (supported.includes(text)) return text;
  return supported.find(entry => entry.toLowerCase() === text.toLowerCase()) ?? fallback;
}

export function pickQuality(value: unknown, { supportedQualities = [], defaultQuality }: CatalogModelConfig) {
  const fallback = defaultQuality ?? supportedQualities[0] ?? 'auto';
  const text = pickText(value, fallback);
  return supportedQualities.length === 0 || supportedQualities.includes(text) ? text : fallback;
}

export function pickDuration(value: unknown, supported: readonly number[], fallback: number): number {
  const seconds = Math.floor(pickNumber(value, 0));
  return seconds > 0 && (supported.length === 0 || supported.includes(seconds)) ? seconds : fallback;
}

export function pickKlingMode(value: unknown, allowed: readonly ('std' | 'pro')[] = []): 'std' | 'pro' {
  if ((value === 'std' || value === 'pro') && (allowed.length === 0 || allowed.includes(value))) return value;
  return allowed.includes('pro') ? 'pro' : 'std';
}

/** The texts of a list, trimmed, each once. */
export const pickTexts = (value: unknown): string[] =>
  Array.isArray(value) ? [...new Set(value.map(entry => pickText(entry, '')).filter(Boolean))] : [];

/** A ratio as requests take it and as the console shows it. */
export const ratioFields = (aspectRatioValue: string) => ({
  aspectRatio: aspectRatioValue === 'auto' ? 'Auto' : aspectRatioValue,
  aspectRatioValue,
});

type ListName = 'supportedSizes' | 'supportedRatios' | 'supportedDurations';
type EntryOf<Name extends ListName> = NonNullable<CatalogModelConfig[Name]>[number];

/** The values that a model takes in any of its tasks, its own values first. */
export function collectSupportedValues<Name extends ListName>(
  config: CatalogModelConfig,
  name: Name,
): EntryOf<Name>[] {
  if (!config[name]?.length) return [];
  const holders = [config, ...Object.values(config.taskTypeOverrides ?? {})];
  return [...new Set(holders.flatMap(holder => (holder[name] ?? []) as readonly EntryOf<Name>[]))];
}
