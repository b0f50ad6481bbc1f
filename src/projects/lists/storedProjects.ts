import { createLog } from '@/common/log';
import { dropTombstoned } from '@/storage/projects/projectsIndex';
import type { ProjectListEntry, ProjectTombstone } from '@/storage/projects/records';
import type { LocalBodies } from '../bodies/localBodies';
import type { ProjectMirror } from '../bodies/projectMirror';
import { listEntryOf } from '../bodies/storedBody';
import { indexMirror } from './indexMirror';
import { readProjectTombstones, readTrashedProjects } from './projectLists';

const metaLog = createLog('listAllProjectMetas');
const idLog = createLog('listAllProjectIds');

export interface DiskAuthority {
  metas: ProjectListEntry[];
  tombstones: ProjectTombstone[];
  trashedIds: string[];
}

interface Collaborators {
  bodies: Pick<LocalBodies, 'listIds' | 'visitAll'>;
  mirror: Pick<ProjectMirror, 'listProjectFiles' | 'readProjectMirror'>;
}

/** The name, the cover and what else the user gave a project live in the index; its body tells of the canvas. */
function withListed(entry: ProjectListEntry, listed: ProjectListEntry | undefined): ProjectListEntry {
  if (!listed) return entry;
  const { lastModified, nodeCount, originalityPctBp = listed.originalityPctBp } = entry;
  return {
    ...listed,
    lastModified,
    nodeCount,
    systemId: listed.systemId || entry.systemId,
    ...(originalityPctBp !== undefined && { originalityPctBp }),
  };
}

/** Finds the projects, wherever they are stored. Nothing here fails: the answer is what could be read. */
export function createStoredProjects({ bodies, mirror }: Collaborators) {
  async function readMirrors() {
    // Once the index was read, its deletions are in the local lists.
    const projects = (await indexMirror.readProjectsIndexMirror())?.projects ?? [];
    const tombstones = readProjectTombstones();
    const trashedIds = readTrashedProjects().map(({ id }) => id);
    const files = dropTombstoned(await mirror.listProjectFiles(), tombstones);
    return { projects, tombstones, trashedIds, files };
  }

  /** Reads what the mirror says of the projects. */
  async function loadDiskAuthority(): Promise<DiskAuthority> {
    const { projects, tombstones, trashedIds, files } = await readMirrors();
    const known = new Set([...projects.map(({ id }) => id), ...trashedIds]);
    const unlisted = files.filter(({ id }) => !known.has(id));
    const metas = [...projects];
    if (unlisted.length > 0) {
      metaLog.info(`清单外发现 ${unlisted.length} 个项目文件，读取内容重建真实 meta`);
    }
    for (const { id } of unlisted) {
      const entry = listEntryOf(id, await mirror.readProjectMirror(id).catch(() => null));
      if (entry) metas.push(entry);
      else metaLog.warn('重建 meta 失败，跳过', id);
    }
    return { metas, tombstones, trashedIds };
  }

  return {
    loadDiskAuthority,

    /** Lists the projects without those in the recycle bin. */
    async listAllProjectMetas() {
      const base: ProjectListEntry[] = [];
      await bodies.visitAll((projectId, body) => {
        const entry = listEntryOf(projectId, body);
        if (entry) base.push(entry);
        else metaLog.warn('skip bad record:', projectId);
      });
      try {
        const { metas, tombstones, trashedIds } = await loadDiskAuthority();
        const listed = new Map(metas.map(entry => [entry.id, entry]));
        const own = new Set(base.map(({ id }) => id));
        const all = [
          ...base.map(entry => withListed(entry, listed.get(entry.id))),
          ...metas.filter(({ id }) => !own.has(id)),
        ];
        return dropTombstoned(all, tombstones).filter(({ id }) => !trashedIds.includes(id));
      } catch (error) {
        metaLog.warn('disk scan failed, skip:', error);
        return base;
      }
    },

    async listAllProjectIds() {
      const base = await bodies.listIds();
      let trashedIds = readTrashedProjects().map(({ id }) => id);
      const found = [...base];
      try {
        const mirrors = await readMirrors();
        trashedIds = mirrors.trashedIds;
        found.push(
          ...[...dropTombstoned(mirrors.projects, mirrors.tombstones), ...mirrors.files].map(({ id }) => id),
        );
      } catch (error) {
        idLog.warn('disk scan failed, skip:', error);
      }
      return [...new Set(found)].filter(id => !trashedIds.includes(id));
    },
  };
}

export type StoredProjects = ReturnType<typeof createStoredProjects>;
