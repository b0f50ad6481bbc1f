import { assetHashOf } from '@/common/assetUrl';
import { createSerialQueue } from '@/common/async';
import { attempt } from '@/common/attempt';
import { cloudSaveFailed, projectFileChanged } from '@/common/bridge/projectFileApi';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { goesBackOn, type ProjectVersion } from '@/common/projectVersions';
import { readSetting, removeSetting, settingsPrefixes, writeSetting } from '@/common/settings';
import { platformHost } from '@/platform/platformHost';
import { platformMedia } from '@/storage/media/platformMedia';
import { createDebouncedBatch } from '@/storage/projects/debouncedBatch';
import { projectSyncMarks } from '@/storage/projects/syncMarks';
import { resolveStorageRoot } from '@/storage/storageRoot';
import { noteDiskFailure, noteDiskWrite } from '../lists/diskNotice';
import { coverOf } from '../lists/projectCover';
import { listedProject } from '../lists/projectLists';
import { currentProject } from '../open/openProject';
import type { StudioProject } from '../records';
import type { BodyWriter } from './bodyWriter';
import { readStoredBody } from './storedBody';

const log = createLog('projectDiskMirror');
const batchInterval = 3000;

export interface MirrorReadOptions {
  adoptRev?: boolean;
  writable?: boolean;
}

/** Whether a save was refused because another device has saved the project, unknown to this one. */
export const isConflict = (error: unknown) => (error as { code?: unknown } | null)?.code === 'REV_CONFLICT';

/** Versions for which full settings have no room. */
const unstored = new Map<string, string>();

/** Which version of a project's file this page knows, and when the record was saved that its content went into. */
function knownFile(projectId: string) {
  const known = unstored.get(projectId) ?? readSetting(settingsPrefixes.knownFile + projectId) ?? '';
  const [savedAt, version = ''] = known.split(' ');
  return { savedAt: Number(savedAt), version };
}

/** The version of a project's file whose content went into this record, as far as that is known without reading it. */
function knownFileOf(projectId: string, { timestamp = 0 }: ProjectVersion): string {
  const { savedAt, version } = knownFile(projectId);
  // A damaged database may have given way to what was rescued of it.
  return savedAt <= timestamp ? version : '';
}

function noteFile(projectId: string, savedAt: number, version?: string): void {
  if (!version) return;
  const known = `${savedAt} ${version}`;
  if (writeSetting(`${settingsPrefixes.knownFile}${projectId}`, known)) unstored.delete(projectId);
  else unstored.set(projectId, known);
}

/** The cover of a version that is about to be saved: the list of projects learns of it afterwards. */
function coverHashOf(projectId: string, { nodes }: StudioProject): string | null {
  const listed = listedProject(projectId);
  const cover = (!listed?.coverPinned && coverOf(nodes)) || listed?.thumbnail;
  return assetHashOf(cover ?? '') ?? null;
}

const findRoot = () => resolveStorageRoot({ ensureDefault: true });

/** The copies of project bodies outside the page: a file each below the storage root, or the account's cloud. */
export function createProjectMirror({ encode }: Pick<BodyWriter, 'encode'>) {
  /** A body that was taken from the batch must not be written after its project's deletion. */
  const inTurn = createSerialQueue();

  /** The project's file beside a record: it holds what that doesn't go back on, or may have missed its save. */
  async function compareFile(
    projectId: string,
    record: ProjectVersion,
  ): Promise<{ unknown?: StudioProject; isBehind?: boolean }> {
    const { timestamp = 0 } = record;
    const rootPath = await findRoot();
    const answer =
      rootPath &&
      (await platformMedia().readProjectFile?.({
        projectId,
        rootPath,
        version: knownFileOf(projectId, record),
      }));
    if (!answer || answer.error === 'File not found') return {};
    if (!answer.success) throw new Error(answer.error);
    const stored = readStoredBody(attempt(() => JSON.parse(answer.data)));
    if (stored && !goesBackOn(record, stored)) return { unknown: stored };
    // A version that is known already comes without its data.
    const isCurrent = answer.data
      ? stored && goesBackOn(stored, record)
      : knownFile(projectId).savedAt === timestamp;
    noteFile(projectId, isCurrent ? timestamp : timestamp - 1, answer.version);
    return { isBehind: !isCurrent };
  }

  /**
   * Fails when the copy can't be written, with "REV_CONFLICT" when it holds what the record doesn't go back on. Does
   * nothing where there is no place for it.
   */
  async function writeProjectMirror(
    projectId: string,
    record: StudioProject,
    rootPath: string,
    { writable }: { writable?: boolean } = {},
  ) {
    const { saveProjectFile } = platformMedia();
    if (!saveProjectFile || !rootPath) return;
    const content = await encode(record);
    const save = () =>
      saveProjectFile({
        projectId,
        content,
        rootPath,
        version: knownFileOf(projectId, record),
        ...(platformHost.kind === 'web' && { thumbnailHash: coverHashOf(projectId, record) }),
        ...(writable === false && { writable }),
      });
    let answer = await save();
    if (answer.error === projectFileChanged) {
      if ((await compareFile(projectId, record)).unknown)
        throw Object.assign(new Error('另一台电脑也改过这个项目'), { code: 'REV_CONFLICT' });
      answer = await save();
    }
    if (answer.success) return noteFile(projectId, record.timestamp, answer.version);
    const reason = answer.error || '未知错误';
    const isNamed = platformHost.kind !== 'web' || reason.startsWith(cloudSaveFailed);
    throw Object.assign(new Error(isNamed ? reason : `${cloudSaveFailed}：${reason}`), { code: answer.code });
  }

  /** Versions that the files are still to hold. An older one that was written again would pass for another computer's. */
  const due = new Map<string, StudioProject>();
  const batch = createDebouncedBatch<string, StudioProject>({
    intervalMs: batchInterval,
    async flush(entries) {
      const writeOne = ([projectId, record]: [string, StudioProject]) =>
        inTurn(projectId, async () => {
          await writeProjectMirror(projectId, record, await findRoot());
          settle(projectId, record);
        }).catch(error => {
          if (isConflict(error)) {
            // The version stays in the database, and the loader settles it when the project opens again.
            settle(projectId, record);
            if (currentProject()?.id === projectId) projectSyncMarks.markProjectRemoteNewer(projectId);
            return;
          }
          log.error('项目写盘失败', projectId, error);
          noteDiskFailure(projectId, errorMessage(error), () => {
            const latest = due.get(projectId);
            if (latest) batch.schedule(projectId, latest);
          });
        });
      await Promise.all(entries.map(writeOne));
    },
  });

  function settle(projectId: string, record = due.get(projectId)) {
    if (due.get(projectId) === record) due.delete(projectId);
    noteDiskWrite(projectId);
  }

  /** Has the body written with the next batch. */
  function schedule(projectId: string, record: StudioProject) {
    due.set(projectId, record);
    batch.schedule(projectId, record);
  }

  return {
    writeProjectMirror,
    /** Desktop: the project's file, if it holds what the record doesn't go back on. Fails when that can't be read. */
    readUnknownVersion: async (projectId: string, record: ProjectVersion) =>
      (await compareFile(projectId, record)).unknown,

    /** As `readUnknownVersion`. A file that has missed the last save is brought up to date. */
    async settleFile(projectId: string, record: StudioProject) {
      const { unknown, isBehind } = await compareFile(projectId, record);
      if (isBehind) schedule(projectId, record);
      return unknown;
    },

    /** Whatever the copy holds, or null. Fails when the cloud can't say now whether it has one. */
    async readProjectMirror(projectId: string, options: MirrorReadOptions = {}): Promise<unknown> {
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

    /** Fails when the cloud still has it. */
    async deleteProjectMirror(projectId: string) {
      batch.remove(projectId);
      settle(projectId);
      removeSetting(settingsPrefixes.knownFile + projectId);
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

    schedule,
    flushProjectMirrorNow: batch.flushNow,
  };
}

export type ProjectMirror = ReturnType<typeof createProjectMirror>;
