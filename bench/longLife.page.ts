/*
 * Builds large local states and times the studio's own code on them: healing the project list,
 * taking in library items from the cloud, and refreshing linked projects. The first two set up
 * their data outside the clock and return milliseconds. The third is split up: linking prepares a
 * sync whose cloud side is a stub that agrees with the local list, and keeps it in module
 * variables for the later looks and the count of announcements.
 */
import { settingsKeys } from '@/common/settings';
import { getSyncDb } from '@/platform/cloudMedia/syncDb';
import { createProjectCloudLinks } from '@/projects/cloud/links';
import { localProjects } from '@/projects/cloud/localProjects';
import { createProjectSync } from '@/projects/cloud/projectSync';
import type { SyncCollaborators } from '@/projects/cloud/session';
import { readProjectsList, storeProjectsList } from '@/projects/lists/projectLists';
import { healProjectList } from '@/projects/maintenance/heal';
import { databaseManager } from '@/storage/services';
import { createLibraryAdapter } from '@/storage/sync/adapters/library';
import { type StoreItem, unguarded } from '@/storage/sync/records';

/** What `longLife.bench.ts` runs in the page. */

const listOf = <Item>(count: number, make: (place: number) => Item) =>
  Array.from({ length: count }, (_, place) => make(place));

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/**
 * Replaces the project list and returns the ids as they are read back, so callers work with what
 * was really stored.
 */
function listProjects(count: number): string[] {
  const lastModified = 1_735_200_000_000;
  storeProjectsList(
    listOf(count, place => ({
      id: `1735200000000-${place}`,
      name: `第 ${place} 部短片`,
      lastModified,
      metaAt: lastModified,
      nodeCount: 40,
      systemId: crypto.randomUUID(),
      thumbnail: `asset:///home/u/studio/images/${place}.png`,
    })),
  );
  return readProjectsList().map(({ id }) => id);
}

/**
 * Adds up the healing alone; storing the list anew for each pass stays outside the clock.
 */
export async function timeHealing(count: number, times: number): Promise<number> {
  let passed = 0;
  for (let time = 0; time < times; time++) {
    const ids = listProjects(count);
    // The storage names exactly the ids that are listed, so the pass has to look through all of
    // them but finds none unlisted.
    const stored = { listAllProjectIds: async () => ids, listAllProjectMetas: async () => [] };
    // A start finds them in its settings, and nothing of them in its memory.
    localStorage.setItem(settingsKeys.projectsIndex, ` ${localStorage.getItem(settingsKeys.projectsIndex)}`);
    passed += await timeOf(() => healProjectList(stored));
  }
  return passed;
}

/** What the account's library costs a new device, page by page, beside the sync's own books. */
export async function timePulling(count: number): Promise<number> {
  // The items spread over 50 folders: item 50 belongs to folder_0 again.
  const items = listOf(count, (place): StoreItem => {
    const body = { url: '', category: '人物', type: 'text', name: `第 ${place} 句`, timestamp: place };
    return { id: `item-${place}`, clientUpdatedAt: 1, body: { ...body, folderId: `folder_${place % 50}` } };
  });
  // Every call uses the same ids, from item-0 on. Without clearing the folders and the library, a
  // later run would meet the items of an earlier one instead of a new device.
  localStorage.removeItem(settingsKeys.assetFolders);
  await (await databaseManager.getDB()).clear('library');
  const adapter = createLibraryAdapter(async () => ({ url: '' }));
  return timeOf(async () => {
    // 6,000 items make 12 pages of 500, while 60 make a single short one. Each page is prepared as
    // a whole before its items are applied one after another.
    for (let first = 0; first < count; first += 500) {
      const page = items.slice(first, first + 500);
      adapter.prepare?.(page);
      for (const { id, body } of page) await adapter.applyFromCloud(id, body, unguarded);
    }
  });
}

/**
 * Set by linkProjects; a look before that fails, as there is nothing to call.
 */
let lookAt: () => Promise<void>;
let announcements = 0;

/**
 * Sets up projects on which local list, links and cloud agree, and lets the sync settle. What
 * follows then measures a look that has nothing to do.
 */
export async function linkProjects(count: number): Promise<void> {
  const ids = listProjects(count);
  const owner = 'owner';
  const links = createProjectCloudLinks(getSyncDb);
  // The revision is 1 here and in the views below, and the cloud id equals the local one. A
  // difference would give the sync work.
  const link = (cloudId: string, localSavedAtAtSync: number) =>
    ({ owner, cloudId, rev: 1, syncedAt: 1, localSavedAtAtSync }) as const;
  // The time saved at the last sync is the project's own lastModified, so no project looks edited
  // since.
  const table = Object.fromEntries(
    readProjectsList().map(({ id, lastModified }) => [id, link(id, lastModified)]),
  );
  await (await getSyncDb()).updatePartition('project-cloud-links', () => table);
  const views = ids.map(id => ({ id, name: '', rev: 1, bodyKey: '', updatedAt: '', sizeBytes: 1 }));
  const body = { schemaVersion: 1, projects: readProjectsList(), trashed: [], deleted: [] };
  const sync = createProjectSync({
    owner,
    links,
    local: localProjects,
    transport: {
      list: async () => ({ ok: true, data: { items: views } }),
      getIndex: async () => ({ ok: true, data: { items: [{ id: 'index', body }] } }),
    },
    marks: { clearAll() {} },
    onStatuses: () => void announcements++,
  } as unknown as SyncCollaborators);
  // The first refresh has to announce exactly once. Any other count means that the set-up isn't at
  // rest, and the figures would be about something else. The counter then restarts, so that only
  // later looks are counted.
  await sync.refreshAll(true);
  if (announcements !== 1) throw new Error('the projects are not at rest');
  announcements = 0;
  lookAt = () => sync.refreshAll(true);
}

export const lookAtLinked = (): Promise<void> => lookAt();
export const countAnnouncements = (): number => announcements;
