import { attempt } from '@/common/attempt';
import { isRecord } from '@/common/isRecord';
import type { ProjectListEntry, ProjectsIndex, ProjectTombstone, TrashedProject } from './records';

const schemaVersion = 1;
/** A device that was away for longer may bring a deleted project back. */
const tombstoneRetention = 180 * 24 * 60 * 60 * 1000;

/** Whether a newer studio wrote the index: this one would write it without what it doesn't know. */
export const isNewerIndex = (index: ProjectsIndex): boolean => index.schemaVersion > schemaVersion;

type Identified = { id: string };

const isIdentified = (value: unknown): value is Identified & Record<string, unknown> =>
  isRecord(value) && typeof value.id === 'string';

export const isListEntry = (value: unknown): value is ProjectListEntry =>
  isIdentified(value) && typeof value.name === 'string' && Number.isFinite(value.lastModified);
export const isTombstone = (value: unknown): value is ProjectTombstone =>
  isIdentified(value) && Number.isFinite(value.deletedAt);
export const isTrashed = (value: unknown): value is TrashedProject =>
  isListEntry(value) && isTombstone(value);

function validItems<Item>(value: unknown, isItem: (value: unknown) => value is Item): Item[] {
  return Array.isArray(value) ? value.filter(isItem) : [];
}

export function buildProjectsIndex(
  projects: ProjectListEntry[],
  trashed: TrashedProject[],
  deleted: ProjectTombstone[],
): ProjectsIndex {
  return { schemaVersion, projects, trashed, deleted };
}

/** Null for a text that is no index. Invalid elements of a valid one are left out. */
export function parseProjectsIndex(text: string): ProjectsIndex | null {
  const index = attempt((): Partial<Record<keyof ProjectsIndex, unknown>> | null => JSON.parse(text));
  if (typeof index !== 'object' || typeof index?.schemaVersion !== 'number') return null;
  return {
    schemaVersion: index.schemaVersion,
    projects: validItems(index.projects, isListEntry),
    trashed: validItems(index.trashed, isTrashed),
    deleted: validItems(index.deleted, isTombstone),
  };
}

/** The latest deletion of each id; the first of equals. */
function latestDeletions<Item extends ProjectTombstone>(items: readonly Item[]): Map<string, Item> {
  const latest = new Map<string, Item>();
  for (const item of items) {
    const known = latest.get(item.id);
    if (!known || item.deletedAt > known.deletedAt) latest.set(item.id, item);
  }
  return latest;
}

export function mergeTombstones(a: ProjectTombstone[], b: ProjectTombstone[]): ProjectTombstone[] {
  return [...latestDeletions([...a, ...b]).values()];
}

export function pruneProjectTombstones(tombstones: ProjectTombstone[], now: number): ProjectTombstone[] {
  return tombstones.filter(({ deletedAt }) => deletedAt > now - tombstoneRetention);
}

/** The entries (of the list or of files on disk) that no tombstone hides. */
export function dropTombstoned<Entry extends Identified & { lastModified: number }>(
  entries: readonly Entry[],
  tombstones: readonly ProjectTombstone[],
): Entry[] {
  const deletions = latestDeletions(tombstones);
  return entries.filter(({ id, lastModified }) => (deletions.get(id)?.deletedAt ?? 0) <= lastModified);
}

/** The trashed entries that still hold: not restored since, and not deleted for good. */
export function dropRestored(
  trashed: readonly TrashedProject[],
  projects: readonly ProjectListEntry[],
  tombstones: readonly ProjectTombstone[],
): TrashedProject[] {
  const live = new Map(projects.map(entry => [entry.id, entry]));
  const deletions = latestDeletions(tombstones);
  return trashed.filter(entry => {
    const restored = live.get(entry.id);
    if (restored && (restored.metaAt ?? 0) >= entry.deletedAt) return false;
    return (deletions.get(entry.id)?.deletedAt ?? 0) < entry.deletedAt;
  });
}

/** Field by field the greater JSON text, so that both sides of a sync come to the same entry. */
function mergeEqualAge(a: ProjectListEntry, b: ProjectListEntry): ProjectListEntry {
  const merged: Record<string, unknown> = { ...a };
  for (const [field, value] of Object.entries(b)) {
    if (value === undefined || value === null) continue;
    const own = merged[field];
    const isAbsent = own === undefined || own === null;
    if (isAbsent || JSON.stringify(value) > JSON.stringify(own)) merged[field] = value;
  }
  return merged as unknown as ProjectListEntry;
}

/** Two versions of one project's entry: the newer content, under the newer name and cover choice. */
export function mergeProjectEntry(a: ProjectListEntry, b: ProjectListEntry): ProjectListEntry {
  const content =
    a.lastModified === b.lastModified ? mergeEqualAge(a, b) : a.lastModified > b.lastModified ? a : b;
  const [aMetaAt, bMetaAt] = [a.metaAt ?? 0, b.metaAt ?? 0];
  const meta = aMetaAt === bMetaAt ? content : aMetaAt > bMetaAt ? a : b;

  const { thumbnail: _cover, coverPinned: _pinned, metaAt: _changed, ...entry } = content;
  const thumbnail = meta.coverPinned ? meta.thumbnail : content.thumbnail;
  const metaAt = Math.max(aMetaAt, bMetaAt);
  return {
    ...entry,
    name: meta.name,
    ...(thumbnail !== undefined && { thumbnail }),
    ...(meta.coverPinned !== undefined && { coverPinned: meta.coverPinned }),
    ...(metaAt > 0 && { metaAt }),
  };
}

/** The one index that two devices, tabs or copies come to. Never consults the clock. */
export function mergeProjectsIndex(a: ProjectsIndex, b: ProjectsIndex): ProjectsIndex {
  const deleted = mergeTombstones(a.deleted, b.deleted);
  const merged = new Map<string, ProjectListEntry>();
  for (const entry of [...a.projects, ...b.projects]) {
    const known = merged.get(entry.id);
    merged.set(entry.id, known ? mergeProjectEntry(known, entry) : entry);
  }
  const projects = [...merged.values()];
  const trash = latestDeletions([...a.trashed, ...b.trashed]);
  const listed = projects.filter(({ id, metaAt = 0 }) => metaAt >= (trash.get(id)?.deletedAt ?? 0));
  const trashed = [...new Set([...merged.keys(), ...trash.keys()])].flatMap(id => trash.get(id) ?? []);
  return {
    schemaVersion: Math.max(a.schemaVersion, b.schemaVersion),
    projects: dropTombstoned(listed, deleted).sort((x, y) => y.lastModified - x.lastModified),
    trashed: dropRestored(trashed, projects, deleted).sort((x, y) => y.deletedAt - x.deletedAt),
    deleted,
  };
}
