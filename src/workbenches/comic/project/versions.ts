import type { ComicVersion } from '../records';

/** Sheets, covers and sounds keep so many before the present one. */
export const keptVersions = 10;

/** Dates what gives way, so that it can come back. */
export function newVersion<Content>(source: string, content: Content): Content & ComicVersion {
  const createdAt = Date.now();
  const random = Math.random().toString(36).slice(2, 7).padEnd(5, '0');
  return { id: `ph_${createdAt.toString(36)}_${random}`, source, createdAt, ...content };
}

/** The versions before the present one, where that has just replaced `latest`. `restored` is the present one again. */
export const withVersion = <Version extends ComicVersion>(
  earlier: readonly Version[] = [],
  latest?: Version,
  restored?: ComicVersion,
): Version[] =>
  [...(latest ? [latest] : []), ...earlier.filter(({ id }) => id !== restored?.id)].slice(0, keptVersions);
