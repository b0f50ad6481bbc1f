import { showsOtherAccount } from '@/account/webSession';
import type { CanvasNode } from '@/canvas/model/records';
import { createLog } from '@/common/log';
import { savesIn } from '@/common/projectVersions';
import { getPageInstallId } from '@/platform/installId';
import { platformHost } from '@/platform/platformHost';
import { projectSyncMarks } from '@/storage/projects/syncMarks';
import {
  clearProjectUnsynced,
  hasUnsyncedLocalCopy,
  markProjectUnsynced,
} from '@/storage/projects/unsyncedMarks';
import type { LocalBodies } from './bodies/localBodies';
import type { ProjectMirror } from './bodies/projectMirror';
import { bodyVersion, isNewerBody } from './bodies/storedBody';
import { listedProject } from './lists/projectLists';
import type { ProjectContent, StudioProject } from './records';
import type { PersistEmbeddedMedia, PersistedMedia } from './saving/embeddedMedia';
import { prepareProjectForSave } from './saving/prepareProject';
import { isFullStore, toProjectSaveError } from './saving/saveError';

const log = createLog('saveProject');

export interface LocalSave {
  /** How many embedded media have become files. */
  migratedMediaCount: number;
  /** The migrated media by their data URLs. */
  mediaWriteback: ReadonlyMap<string, PersistedMedia>;
  /** The body that was written. */
  projectData: StudioProject;
}

/** `writable` false, browser edition: the page doesn't hold the project's lock. */
export interface PushOptions {
  writable?: boolean;
}

export interface ProjectPlaces {
  bodies: LocalBodies;
  mirror: ProjectMirror;
  persistMedia: PersistEmbeddedMedia;
  /** Makes the copy on this device a project of its own. False when that has failed: it mustn't give way then. */
  keepLocalVersion?(projectId: string): Promise<boolean>;
  /** A body has been stored on this device. */
  onStored?(projectId: string, nodes: readonly CanvasNode[]): void;
}

const isWeb = () => platformHost.kind === 'web';

export function createProjectSaver({ bodies, mirror, persistMedia, onStored }: ProjectPlaces) {
  /** When the copy was saved that this page has stored last. */
  const storedAt = new Map<string, number>();

  async function mirrorOnDisk(projectId: string, record: StudioProject) {
    mirror.schedule(projectId, record);
    // The index on the disk is about to name a new project, and must not name one whose file isn't there.
    if (!listedProject(projectId)) await mirror.flushProjectMirrorNow();
  }

  /**
   * A full browser gives up the media that it can fetch again. What doesn't fit even so lies in the cloud alone: the
   * older copy that is here would hide it.
   */
  async function writeBeside(projectId: string, record: StudioProject, error: unknown) {
    if (!isWeb() || !isFullStore(error)) throw error;
    await platformHost.media.clearCache();
    try {
      await bodies.write(projectId, record);
    } catch {
      await mirror.writeProjectMirror(projectId, record, 'cloud').catch(() => {
        throw error;
      });
      await bodies.remove(projectId);
    }
  }

  async function saveProjectLocal(projectId: string, content: ProjectContent): Promise<LocalSave> {
    const { nodes, connections, projectName, originality, cut } = content;
    if (isWeb() && showsOtherAccount()) throw new Error('账号已切换，本次保存丢弃');

    const prepared = await prepareProjectForSave({ nodes, connections }, persistMedia);
    const { migratedMediaCount } = prepared;
    if (migratedMediaCount > 0) {
      log.info(`Persisted ${migratedMediaCount} embedded media item(s) for project ${projectId}.`);
    }
    const known = {
      nodes: prepared.nodes,
      connections: prepared.connections,
      projectName,
      ...(originality && { originality }),
      ...(cut && { cut }),
    };
    const before = savesIn(content);
    const installation = getPageInstallId();
    // Later than the last one, also when the clock was set back: an older version would pass for the newer.
    const timestamp = Math.max(
      Date.now(),
      Math.max(before[installation] ?? 0, storedAt.get(projectId) ?? 0) + 1,
    );
    const projectData: StudioProject = {
      version: bodyVersion,
      // The cloud's version, or a copy of it: it waits here, whole, for this studio's update.
      ...(isNewerBody(content) ? content : known),
      timestamp,
      savedBy: { ...before, [installation]: timestamp },
    };
    const wasUnsynced = hasUnsyncedLocalCopy(projectId);
    // First: to a page that was killed in between, the cloud's older version would pass for the latest.
    if (isWeb()) markProjectUnsynced(projectId, projectData.timestamp);
    try {
      await bodies
        .write(projectId, projectData, { savedBy: before })
        .catch(error => writeBeside(projectId, projectData, error));
    } catch (error) {
      if (!wasUnsynced) clearProjectUnsynced(projectId, projectData.timestamp);
      throw toProjectSaveError(error, () => prepared.getSizeEstimate().totalBytes, migratedMediaCount);
    }
    onStored?.(projectId, projectData.nodes);
    storedAt.set(projectId, projectData.timestamp);
    if (!isWeb()) await mirrorOnDisk(projectId, projectData);
    return { migratedMediaCount, mediaWriteback: prepared.base64ToPersistedMedia, projectData };
  }

  /** Browser edition; does nothing on the desktop. */
  async function pushProjectToCloud(projectId: string, record: StudioProject, options?: PushOptions) {
    // A later save is on its way by itself, and may be there already.
    if (!isWeb() || (storedAt.get(projectId) ?? 0) > record.timestamp) return;
    markProjectUnsynced(projectId, record.timestamp);
    // The user put a conflict off: until it is settled, the change stays on this device.
    if (projectSyncMarks.isProjectSyncDeferred(projectId)) return;
    await mirror.writeProjectMirror(projectId, record, 'cloud', options);
    clearProjectUnsynced(projectId, record.timestamp);
  }

  return {
    saveProjectLocal,
    pushProjectToCloud,
    /** Saves here and pushes to the cloud. */
    async saveProject(projectId: string, content: ProjectContent, options?: PushOptions) {
      const saved = await saveProjectLocal(projectId, content);
      await pushProjectToCloud(projectId, saved.projectData, options);
      return saved;
    },
  };
}

export type ProjectSaver = ReturnType<typeof createProjectSaver>;
