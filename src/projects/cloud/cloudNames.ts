import { assetHashOf, toAssetUrl } from '@/common/assetUrl';
import { parseProjectsIndex } from '@/storage/projects/projectsIndex';
import type { ProjectListEntry } from '@/storage/projects/records';
import type { SyncSession } from './session';
import type { ProjectStorageClient } from './storageClient';
import { savedAtOf } from './syncState';

export type Named = Pick<ProjectListEntry, 'name' | 'thumbnail' | 'coverPinned' | 'metaAt'>;

/**
 * The projects' names and chosen covers in the cloud's index, by their ids there. The index alone knows when a project
 * got them: a commit carries those that its device had, which may be old ones. Empty when it can't be read now.
 */
export async function readCloudNames(
  transport: Pick<ProjectStorageClient, 'getIndex'>,
): Promise<ReadonlyMap<string, Named>> {
  const stored = await transport.getIndex();
  const index = stored.ok && stored.data.items.find(({ id }) => id === 'index');
  const { projects = [] } = (index && parseProjectsIndex(JSON.stringify(index.body))) || {};
  return new Map(projects.map(entry => [entry.id, entry]));
}

/** The name and cover that were given last. Nothing when nobody knows of any. */
export function latestName(own: Named | undefined, cloud: Named | undefined): Named | undefined {
  return own && (own.metaAt ?? 0) >= (cloud?.metaAt ?? 0) ? own : (cloud ?? own);
}

/** A picture that isn't here yet shows when it has arrived. */
async function coverHere({ media }: SyncSession, address: string | undefined) {
  const hash = assetHashOf(address ?? '');
  if (!hash) return undefined;
  const path = await media.locate(hash);
  if (!path) media.background(hash);
  return toAssetUrl(path ?? hash);
}

/** The project may have been deleted, named or saved since it was looked at. */
async function adoptName(session: SyncSession, id: string, cloud: Named) {
  const { local, links, encoder } = session;
  const thumbnail = cloud.coverPinned && (await coverHere(session, cloud.thumbnail));
  const thumb = await encoder.thumbnailHash(local.entry(id)?.thumbnail);
  const link = await links.get(id);
  const before = local.entry(id);
  if (!link || !before || latestName(before, cloud) === before) return;
  const hasChanges = savedAtOf(before, link) !== link.localSavedAtAtSync;
  const { pushedName = before.name, pushedCover = before.coverPinned ? thumb : null } = link;
  const { name, metaAt } = cloud;
  const entry = local.upsert({ id, name, metaAt, ...(thumbnail && { thumbnail, coverPinned: true }) });
  await links.patch(id, {
    pushedName,
    pushedCover,
    ...(!hasChanges && { localSavedAtAtSync: savedAtOf(entry, link) }),
  });
}

/** Gives the linked projects the names and covers that they got elsewhere. */
export async function adoptCloudNames(session: SyncSession): Promise<void> {
  const names = await readCloudNames(session.transport);
  const links = await session.ownLinks();
  const entries = new Map(session.local.list().map(entry => [entry.id, entry]));
  for (const [id, { cloudId }] of links) {
    const own = entries.get(id);
    const latest = latestName(own, names.get(cloudId));
    if (!own || !latest || latest === own || session.isBusy(id)) continue;
    await session.local.inTurn(id, () => adoptName(session, id, latest));
  }
}
