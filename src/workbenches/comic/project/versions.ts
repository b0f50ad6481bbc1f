import { withoutUndefined } from '@/canvas/model/nodeData';
import type { ComicVersion } from '../records';

/** Sheets, covers and sounds keep so many before the present one; pages keep all. */
export const keptVersions = 10;

/** Dates what gives way, so that it can come back. */
export function newVersion<Content extends object>(source: string, content: Content): Content & ComicVersion {
  const createdAt = Date.now();
  const random = Math.random().toString(36).slice(2, 7).padEnd(5, '0');
  return withoutUndefined({
    id: `ph_${createdAt.toString(36)}_${random}`,
    source,
    createdAt,
    ...content,
  });
}

/** The versions before the present one. What gives way joins them, and `restored` is the present one again. */
export function withVersion<Version extends ComicVersion>(
  earlier: readonly Version[] = [],
  replaced: Omit<Version, keyof ComicVersion> | false,
  restored?: ComicVersion,
  { source = restored ? '恢复前' : '生成', kept = keptVersions } = {},
): Version[] {
  const latest = replaced ? [newVersion(source, replaced) as unknown as Version] : [];
  return [...latest, ...earlier.filter(({ id }) => id !== restored?.id)].slice(0, kept);
}
