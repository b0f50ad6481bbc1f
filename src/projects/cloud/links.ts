import { getSyncDb, type SyncDb } from '@/platform/cloudMedia/syncDb';
import { platformHost } from '@/platform/platformHost';
import type { ProjectCloudLink } from './records';

type Table = Record<string, ProjectCloudLink>;
type Fields = Partial<ProjectCloudLink>;
type Partitions = Pick<SyncDb, 'getPartition' | 'updatePartition'>;

const partition = 'project-cloud-links';

/**
 * The links of every account that has synced on this device, by local project id. Each change is one transaction, since
 * all windows share the table.
 */
export function createProjectCloudLinks(open: () => Promise<Partitions>) {
  const all = async () => (await (await open()).getPartition<Table>(partition)) ?? {};
  const change = async (make: (table: Table) => Table | null) =>
    (await open()).updatePartition<Table>(partition, table => make(table ?? {}));

  return {
    all,
    get: async (localId: string) => (await all())[localId] ?? null,
    put: (localId: string, link: ProjectCloudLink) => change(table => ({ ...table, [localId]: link })),
    /** A field without a value is removed. Null when there is no link: none is made. */
    async patch(localId: string, fields: Fields | ((link: ProjectCloudLink) => Fields)) {
      let patched: ProjectCloudLink | null = null;
      await change(table => {
        const link = table[localId];
        if (!link) return null;
        const news = typeof fields === 'function' ? fields(link) : fields;
        const given = Object.entries({ ...link, ...news }).filter(([, value]) => value !== undefined);
        patched = Object.fromEntries(given) as unknown as ProjectCloudLink;
        return { ...table, [localId]: patched };
      });
      return patched;
    },
    remove: (localId: string) => change(({ [localId]: removed, ...rest }) => (removed ? rest : null)),
  };
}

export type ProjectCloudLinks = ReturnType<typeof createProjectCloudLinks>;

const nowhere: Partitions = { getPartition: async () => null, updatePartition: async () => {} };

/** Holds nothing in the browser edition, whose projects lie in the cloud anyway. */
export const projectCloudLinks = createProjectCloudLinks(async () =>
  platformHost.capabilities.localFiles ? getSyncDb() : nowhere,
);
