/*
 * Checks the pure functions that merge, filter and parse the index of projects. Small builders
 * fill in defaults, so that a test names only the fields that decide its outcome. Merges are run
 * from both sides, because two devices must come to the same index whichever starts. Times are
 * plain small numbers, as nothing tested here reads the clock.
 */
import { expect, test } from 'vitest';
import {
  dropRestored,
  dropTombstoned,
  mergeProjectEntry,
  mergeProjectsIndex,
  parseProjectsIndex,
} from './projectsIndex';
import type { ProjectListEntry, ProjectsIndex } from './records';

/**
 * Without `metaAt`, which merging counts as 0, so any positive `metaAt` beats this default.
 */
const entry = (fields: Partial<ProjectListEntry> = {}): ProjectListEntry => ({
  id: 'p',
  name: 'p',
  lastModified: 10,
  nodeCount: 0,
  systemId: 's',
  ...fields,
});

const index = (lists: Partial<ProjectsIndex>): ProjectsIndex => ({
  schemaVersion: 1,
  projects: [],
  trashed: [],
  deleted: [],
  ...lists,
});

test('an entry has the newer content under the newer name and the chosen cover', () => {
  const renamed = entry({ name: 'old', metaAt: 5, coverPinned: true, thumbnail: 'x' });
  const edited = entry({ name: 'new', lastModified: 20, thumbnail: 'y', nodeCount: 7 });
  const merged = {
    lastModified: 20,
    nodeCount: 7,
    name: 'old',
    thumbnail: 'x',
    coverPinned: true,
    metaAt: 5,
  };
  // Content comes from `edited` (20 > 10), name and cover from `renamed` (5 > 0).
  expect(mergeProjectEntry(renamed, edited)).toEqual(entry(merged));
  expect(mergeProjectEntry(edited, renamed)).toEqual(entry(merged));
});

test('entries of the same age merge to the same result from both sides', () => {
  const a = entry({ name: 'A', nodeCount: 9, thumbnail: 'a' });
  const b = entry({ name: 'B', nodeCount: 3, originalityPctBp: 10 });
  expect(mergeProjectEntry(a, b)).toEqual(mergeProjectEntry(b, a));
  // With equal ages the greater JSON text wins field by field, so "B" beats "A".
  expect(mergeProjectEntry(a, b).name).toBe('B');
  // `metaAt` 2 against 0 decides the name before the texts are compared.
  expect(mergeProjectEntry({ ...a, metaAt: 2 }, b).name).toBe('A');
});

// Ties differ by list: a deletion at 150 hides a trashed entry of 150, but spares a live one last
// modified at 150.
test.each([
  ['trashed after its last change of place', { metaAt: 100 }, { trashed: 150 }, 'trashed'],
  ['restored since', { metaAt: 200 }, { trashed: 150 }, 'projects'],
  ['trashed, then deleted for good', undefined, { trashed: 150, deleted: 150 }, 'nowhere'],
  ['saved at the moment of its deletion', { lastModified: 150 }, { deleted: 150 }, 'projects'],
  ['saved before its deletion', { lastModified: 149 }, { deleted: 150 }, 'nowhere'],
])(
  'a project that was %s',
  (_, live, { trashed, deleted }: { trashed?: number; deleted?: number }, place) => {
    const here = index({ projects: live ? [entry(live)] : [] });
    const there = index({
      trashed: trashed ? [{ ...entry(), deletedAt: trashed }] : [],
      deleted: deleted ? [{ id: 'p', deletedAt: deleted }] : [],
    });
    for (const merged of [mergeProjectsIndex(here, there), mergeProjectsIndex(there, here)]) {
      expect([merged.projects.length, merged.trashed.length]).toEqual([
        Number(place === 'projects'),
        Number(place === 'trashed'),
      ]);
      // The tombstone stays even where the project outlives it.
      expect(merged.deleted).toEqual(there.deleted);
    }
  },
);

test('an old trash list does not put a restored project back into the trash', () => {
  const trash = [{ ...entry(), deletedAt: 150 }];
  expect(dropRestored(trash, [entry({ metaAt: 200 })], [])).toEqual([]);
  // `metaAt` alone tells of a restoration; without it 0 < 150, and the entry stays in the trash.
  expect(dropRestored(trash, [entry()], [])).toEqual(trash);
});

test('a damaged index keeps what is valid in it, and a foreign text is none', () => {
  const damaged = {
    schemaVersion: 1,
    projects: [entry(), { id: 'q' }, null],
    trashed: 'none',
    deleted: [{}],
  };
  expect(parseProjectsIndex(JSON.stringify(damaged))).toEqual(index({ projects: [entry()] }));
  // In turn: no JSON, no `schemaVersion`, no object, and a version that is text instead of a
  // number.
  for (const text of ['', '[]', 'null', '{"schemaVersion":"1"}']) expect(parseProjectsIndex(text)).toBeNull();
});

test('files on disk are hidden by tombstones as entries are', () => {
  const files = [
    { id: 'p', lastModified: 1 },
    { id: 'q', lastModified: 3 },
  ];
  const tombstones = files.map(({ id }) => ({ id, deletedAt: 2 }));
  // 'p' was changed at 1, before its deletion at 2, and is hidden; 'q' was changed at 3 and stays.
  expect(dropTombstoned(files, tombstones)).toEqual([files[1]]);
});
