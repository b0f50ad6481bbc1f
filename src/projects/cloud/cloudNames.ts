import { parseProjectsIndex } from '@/storage/projects/projectsIndex';
import type { ProjectListEntry } from '@/storage/projects/records';
import type { SyncSession } from './session';
import type { ProjectStorageClient } from './storageClient';
import { savedAtOf } from './syncState';

export type Named = Pick<ProjectListEntry, 'name' | 'coverPinned' | 'metaAt'>;

/**
 * The projects' names in the cloud's index, by their ids there. The index alone knows when a project got its name: a
 * commit carries the one that its device had, which may be an old one. Empty when it can't be read now.
 */
export async function readCloudNames(
  transport: Pick<ProjectStorageClient, 'getIndex'>,
): Promise<ReadonlyMap<string, Named>> {
  const stored = await transport.getIndex();
  const index = stored.ok && stored.data.items.find(({ id }) => id === 'index');
  const { projects = [] } = (index && parseProjectsIndex(JSON.stringify(index.body))) || {};
  return new Map(projects.map(entry => [entry.id, entry]));
}

/** The name that was given last. Nothing when nobody knows of any. */
export function latestName(own: Named | undefined, cloud: Named | undefined): Named | undefined {
  return own && (own.metaAt ?? 0) >= (cloud?.metaAt ?? 0) ? own : (cloud ?? own);
}

/** The project may have been deleted, named or saved since it was looked at. */
async function adoptName({ local, links }: SyncSession, id: string, cloud: Named) {
  const link = await links.get(id);
  const before = local.entry(id);
  if (!link || !before || latestName(before, cloud) === before) return;
  const hasChanges = savedAtOf(before, link) !== link.localSavedAtAtSync;
  const entry = local.upsert({ id, name: cloud.name, metaAt: cloud.metaAt });
  await links.patch(id, {
    pushedName: link.pushedName ?? before.name,
    ...(!hasChanges && { localSavedAtAtSync: savedAtOf(entry, link) }),
  });
}

/** Gives the linked projects the names that they got elsewhere. */
export async function adoptCloudNames(session: SyncSession): Promise<void> {
  const names = await readCloudNames(session.transport);
  const links = await session.ownLinks();
  const entries = new Map(session.local.list().map(entry => [entry.id, entry]));
  for (const [id, { cloudId }] of links) {
    const own = entries.get(id);
    const latest = latestName(own, names.get(cloudId));
    if (!own || !latest || latest.name === own.name || session.isBusy(id)) continue;
    await session.local.inTurn(id, () => adoptName(session, id, latest));
  }
}
