/** A commit may reach the cloud although its answer never comes. The body's key tells it from another device's. */
import type { ProjectCloudLinks } from '../links';
import type { CloudProjectView, ProjectCloudLink } from '../records';

const mostKeys = 8;

export const noteSentBody = (links: ProjectCloudLinks, id: string, link: ProjectCloudLink, key: string) =>
  links.patch(id, { sentBodyKeys: [...(link.sentBodyKeys ?? []), key].slice(-mostKeys) });

/**
 * When the cloud's version is this device's own, the link moves on to it and is answered. The project then counts as
 * changed: only an answered push tells which media the cloud lacks.
 */
export async function adoptOwnPush(
  links: ProjectCloudLinks,
  id: string,
  link: ProjectCloudLink,
  { rev, bodyKey }: CloudProjectView,
): Promise<ProjectCloudLink | null> {
  if (!link.sentBodyKeys?.includes(bodyKey)) return null;
  return links.patch(id, { rev, localSavedAtAtSync: -1, pushedHash: undefined, sentBodyKeys: undefined });
}
