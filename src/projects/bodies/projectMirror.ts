import { createSerialQueue } from '@/common/async';
import { cloudSaveFailed } from '@/common/bridge/projectFileApi';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { platformHost } from '@/platform/platformHost';
import { platformMedia } from '@/storage/media/platformMedia';
import { createDebouncedBatch } from '@/storage/projects/debouncedBatch';
import { resolveStorageRoot } from '@/storage/storageRoot';
import { noteDiskWrite } from '../lists/diskNotice';
import type { StudioProject } from '../records';
import type { BodyWriter } from './bodyWriter';

const log = createLog('projectDiskMirror');
const batchInterval = 3000;

export interface MirrorReadOptions {
  adoptRev?: boolean;
  writable?: boolean;
}

/** The copies of project bodies outside the page: a file each below the storage root, or the account's cloud. */
export interface ProjectMirror {
  /** Fails when the copy can't be written. Does nothing where there is no place for it. */
  writeProjectMirror(
    projectId: string,
    record: StudioProject,
    rootPath: string,
    options?: { writable?: boolean },
  ): Promise<void>;
  /** Whatever the copy holds, or null. Fails when the cloud can't say now whether it has one. */
  readProjectMirror(projectId: string, options?: MirrorReadOptions): Promise<unknown>;
  /** Fails when the cloud still has it. */
  deleteProjectMirror(projectId: string): Promise<void>;
  listProjectFiles(): Promise<{ id: string; lastModified: number }[]>;
  /** Has the body written with the next batch. */
  schedule(projectId: string, record: StudioProject): void;
  flushProjectMirrorNow(): Promise<void>;
}

const findRoot = () => resolveStorageRoot({ ensureDefault: true });

export function createProjectMirror({ encode }: Pick<BodyWriter, 'encode'>): ProjectMirror {
  /** A body that was taken from the batch must not be written after its project's deletion. */
  const inTurn = createSerialQueue();

  async function writeProjectMirror(
    projectId: string,
    record: StudioProject,
    rootPath: string,
    { writable }: { writable?: boolean } = {},
  ) {
    const { saveProjectFile } = platformMedia();
    if (!saveProjectFile || !rootPath) return;
    const answer = await saveProjectFile({
      projectId,
      content: await encode(record),
      rootPath,
      ...(writable === false && { writable }),
    });
    if (answer.success) return;
    const reason = answer.error || '未知错误';
    const isNamed = platformHost.kind !== 'web' || reason.startsWith(cloudSaveFailed);
    throw Object.assign(new Error(isNamed ? reason : `${cloudSaveFailed}：${reason}`), { code: answer.code });
  }

  const batch = createDebouncedBatch<string, StudioProject>({
    intervalMs: batchInterval,
    async flush(entries) {
      const writeOne = ([projectId, record]: [string, StudioProject]) =>
        inTurn(projectId, async () => {
          await writeProjectMirror(projectId, record, await findRoot());
          noteDiskWrite(projectId);
        }).catch(error => {
          log.error('项目写盘失败', projectId, error);
          noteDiskWrite(projectId, errorMessage(error));
        });
      await Promise.all(entries.map(writeOne));
    },
  });

  return {
    writeProjectMirror,

    async readProjectMirror(projectId, options = {}) {
      let failure: Error | undefined;
      try {
        const rootPath = await findRoot();
        const { readProjectFile } = platformMedia();
        if (!rootPath || !readProjectFile) return null;
        const answer = await readProjectFile({
          projectId,
          rootPath,
          ...(options.adoptRev && { adoptRev: true }),
          ...(options.writable && { writable: true }),
        });
        if (answer.success) return answer.data ? JSON.parse(answer.data) : null;
        if (platformHost.kind !== 'web' || answer.error === 'PROJECT_NOT_FOUND') return null;
        failure = new Error(answer.error);
      } catch (error) {
        log.warn('磁盘读取/解析失败', projectId, error);
      }
      if (failure) throw failure;
      return null;
    },

    async deleteProjectMirror(projectId) {
      batch.remove(projectId);
      try {
        await inTurn(projectId, async () => {
          const rootPath = await findRoot();
          const answer = rootPath && (await platformMedia().deleteProjectFile?.({ projectId, rootPath }));
          if (answer && !answer.success) throw new Error(answer.error);
        });
      } catch (error) {
        log.warn('删除磁盘镜像失败', projectId, error);
        // The account's cloud would keep it, and count it, without anybody seeing it.
        if (platformHost.kind === 'web') throw error;
      }
    },

    async listProjectFiles() {
      const rootPath = await findRoot();
      return (rootPath && (await platformMedia().listProjectFiles?.(rootPath))?.projects) || [];
    },

    schedule: batch.schedule,
    flushProjectMirrorNow: batch.flushNow,
  };
}
