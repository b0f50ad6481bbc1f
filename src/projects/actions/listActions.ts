import { attempt } from '@/common/attempt';
import { formatBytes } from '@/common/formatBytes';
import { createLog } from '@/common/log';
import { collectPathRefs } from '@/common/pathRefs';
import { removeSetting, settingsPrefixes } from '@/common/settings';
import { sendWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import { drafts } from '@/kit/drafts';
import type { ProjectListEntry, TrashedProject } from '@/storage/projects/records';
import { projectCloudSync } from '../cloudSync';
import { lieInFormerRoot, sweepDeletedMedia } from '../collection/mediaGc';
import { indexMirror } from '../lists/indexMirror';
import {
  listedProject,
  readProjectsList,
  readProjectTombstones,
  readTrashedProjects,
  saveProjectTombstones,
  saveTrashedProjects,
} from '../lists/projectLists';
import { neighbours } from '../neighbours';
import { patchOpenProject } from '../open/openProject';
import { borrowProjectLock } from '../open/tabLock';
import type { ProjectManager } from '../projectManager';
import type { PersistEmbeddedMedia } from '../saving/embeddedMedia';

const log = createLog('projects');

interface Collaborators {
  manager: Pick<ProjectManager, 'readLocalCopy' | 'deleteProject'>;
  persistMedia: PersistEmbeddedMedia;
  /** Paid results that wait for the project. */
  forgetWork(projectId: string): Promise<void>;
}

const without = <Item extends { id: string }>(items: readonly Item[], id: string) =>
  items.filter(item => item.id !== id);

/** Media that it can't remove now are found by the next collection. */
async function removeMedia(media: readonly string[], deletedProjects: number) {
  const [{ bytes, blocked }, staysInFormer] = await Promise.all([
    sweepDeletedMedia(media),
    lieInFormerRoot(media).catch(() => false),
  ]);
  const outcome = [
    bytes > 0 && `${formatBytes(bytes)} 素材移入文件回收站`,
    blocked && `素材没有移入文件回收站：${blocked}`,
    staysInFormer && '旧存储文件夹里的素材留在原处',
  ].filter(Boolean);
  if (outcome.length === 0) return;
  const go = () => sendWindowEvent('orvex_open_settings', { tab: 'storage' });
  const text = `已删除 ${deletedProjects} 个项目，${outcome.join('，')}`;
  toast.info(text, { duration: 8000, wayOut: { label: '查看', go } });
}

/**
 * What the user does with the list of projects and with the recycle bin. Each change carries its time (`metaAt`), by
 * which copies of the lists find out which is the newer one. The trash and the deletions are stored first, since the
 * index is written with what is stored of them.
 */
export function createListActions({ manager, persistMedia, forgetWork }: Collaborators) {
  /** Newer than what it changes, also when a clock was wrong. */
  const laterThan = ({ metaAt = 0 }: Pick<ProjectListEntry, 'metaAt'>) => Math.max(Date.now(), metaAt + 1);

  function change(projectId: string, patch: Partial<ProjectListEntry>) {
    indexMirror.changeEntry(projectId, entry => ({ ...entry, ...patch, metaAt: laterThan(entry) }));
    patchOpenProject(projectId, { ...patch, metaAt: listedProject(projectId)?.metaAt });
    projectCloudSync.onLocalSaved(projectId);
  }

  /** Refuses for a project that another tab has open: it would be saved again, or lost under its user's hands. */
  async function unlessOpen<Result>({ id, name }: ProjectListEntry, work: () => Promise<Result>) {
    const result = await borrowProjectLock(id, async () => ({ value: await work() }));
    if (!result) toast.warning(`「${name}」正在另一个标签页中打开或同步，没有删除。请先在那里关闭它`);
    return result?.value;
  }

  async function purge(project: TrashedProject): Promise<string[]> {
    // The user may have taken it out of the bin meanwhile.
    if (!readTrashedProjects().some(({ id }) => id === project.id)) return [];
    const record = await manager.readLocalCopy(project.id).catch(() => null);
    // One that can't be looked through is deleted all the same; its media stay.
    const media = attempt(() => [...collectPathRefs(record)]) ?? [];
    await manager.deleteProject(project.id);
    // The project's cloud copy stays, and can be downloaded again.
    await projectCloudSync.unlink(project.id).catch(error => log.warn('解绑失败', project.id, error));
    // The deletion is newer than everything that it is to hide, also when a clock was wrong.
    const deletedAt = Math.max(Date.now(), project.deletedAt, project.lastModified + 1);
    saveTrashedProjects(without(readTrashedProjects(), project.id));
    saveProjectTombstones([...without(readProjectTombstones(), project.id), { id: project.id, deletedAt }]);
    indexMirror.persistProjectsIndex(readProjectsList());
    removeSetting(settingsPrefixes.canvasViewport + project.id);
    removeSetting(settingsPrefixes.consoleDraft + project.id);
    drafts.removeOf(project.id);
    neighbours.deleteCutProject(project.id);
    const forgotten = Promise.all([forgetWork(project.id), neighbours.forgetOrders(project.id)]);
    await forgotten.catch(error => log.warn('等待中的结果未能清除', project.id, error));
    return media;
  }

  async function purgeAll(projects: readonly TrashedProject[]) {
    const media: string[] = [];
    let deleted = 0;
    // Another device may have taken some projects out of the bin long ago.
    await indexMirror.readProjectsIndexMirror();
    for (const project of projects) {
      try {
        const own = await unlessOpen(project, () => purge(project));
        if (own) deleted++;
        media.push(...(own ?? []));
      } catch (error) {
        log.error('彻底删除失败:', project.id, error);
        toast.failure(`「${project.name}」删除失败`, error);
      }
    }
    void removeMedia(media, deleted);
  }

  return {
    handleRenameProject(projectId: string, name: string) {
      if (name.trim()) change(projectId, { name: name.trim() });
    },

    /** `cover` is a data URL or an asset URL. Later saves don't replace it. */
    async handleSetProjectCover(projectId: string, cover: string) {
      // The list is kept in a small store, so pictures go into files.
      const file = cover.startsWith('data:') ? await persistMedia(cover).catch(() => null) : null;
      change(projectId, { thumbnail: file?.assetUrl ?? cover, coverPinned: true });
    },

    /** Into the recycle bin. */
    async handleDeleteProject(projectId: string) {
      const listed = listedProject(projectId);
      if (!listed) return;
      await unlessOpen(listed, async () => {
        const latest = listedProject(projectId) ?? listed;
        const deletedAt = laterThan(latest);
        saveTrashedProjects([
          { ...latest, metaAt: deletedAt, deletedAt },
          ...without(readTrashedProjects(), projectId),
        ]);
        indexMirror.persistProjectsIndex(without(readProjectsList(), projectId));
      });
    },

    handleRestoreProject(projectId: string) {
      const trashed = readTrashedProjects();
      const found = trashed.find(({ id }) => id === projectId);
      if (!found) return;
      const { deletedAt, ...project } = found;
      saveTrashedProjects(without(trashed, projectId));
      indexMirror.persistProjectsIndex([
        { ...project, metaAt: laterThan({ metaAt: deletedAt }) },
        ...readProjectsList(),
      ]);
    },

    /** For good. */
    handlePurgeProject: async (projectId: string) =>
      purgeAll(readTrashedProjects().filter(({ id }) => id === projectId)),
    handleEmptyRecycleBin: async () => purgeAll(readTrashedProjects()),
  };
}
