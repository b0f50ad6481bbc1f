import { wait } from '@/common/async';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { type ProjectVersion, surelyGoesBackOn } from '@/common/projectVersions';
import { settingsPrefixes } from '@/common/settings';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import type { DatabaseManager } from '@/storage/database/databaseManager';
import { readableRecords } from '@/storage/database/readRecords';
import { markProjectUnsynced } from '@/storage/projects/unsyncedMarks';
import { withOwnLedger } from '../cloud/pull/localCopies';
import { backupCopyName, newProjectId } from '../names';
import type { StudioProject } from '../records';
import type { BodyWriter } from './bodyWriter';
import { readStoredBody } from './storedBody';

const saveLog = createLog('saveProject');
const loadLog = createLog('loadProject');
const idLog = createLog('listAllProjectIds');
const metaLog = createLog('listAllProjectMetas');
const retryMs = 200;

/** Where a body was looked for: the page's database, or the settings store that stands in for a damaged one. */
export type LocalPlace = 'database' | 'settings';

const projectKey = (projectId: string) => `${settingsPrefixes.project}${projectId}` as const;

type Database = Pick<
  DatabaseManager,
  'getDB' | 'checkFallbackMode' | 'isFallbackMode' | 'lsGet' | 'lsSet' | 'lsDelete' | 'lsKeys'
>;

/** Project bodies on this device. Whatever lies there is answered as it is. */
export function createLocalBodies(database: Database, writer: Pick<BodyWriter, 'store' | 'remove'>) {
  let hasWarned = false;
  /** Bodies that were there and couldn't be read: what opened in their place may be older. */
  const unread = new Set<string>();

  /** Where bodies are written now. Finds out whether the database can be used. */
  async function place(): Promise<LocalPlace> {
    if (!database.checkFallbackMode()) {
      await database.getDB().catch(() => undefined);
      if (!database.isFallbackMode()) return 'database';
    }
    // Another store may have found the damage first, without telling the user.
    if (hasWarned) return 'settings';
    hasWarned = true;
    toast.warning(
      '本机数据库已损坏，项目改存到容量很小的备用存储。已保存的内容没有丢失：请导出重要项目，再到设置中重置数据库。',
      8000,
    );
    return 'settings';
  }

  async function fromDatabase(projectId: string): Promise<unknown> {
    const read = async () => (await database.getDB()).get('projects', projectId);
    try {
      // A busy browser, or a connection that has just ended, fails once. An older copy would then pass for the latest.
      return await read().catch(() => wait(retryMs).then(read));
    } catch (error) {
      loadLog.warn('IndexedDB read failed:', error);
      unread.add(projectId);
      return null;
    }
  }

  /** A body that can be read again gets a project of its own, which the next start lists, before it is written over. */
  async function keepUnread(projectId: string, opened?: ProjectVersion) {
    if (!unread.has(projectId)) return;
    const body = readStoredBody(await fromDatabase(projectId));
    // No copy is needed when the file that was opened is as new.
    if (body && !(opened && surelyGoesBackOn(opened, body))) {
      const id = newProjectId();
      if (platformHost.kind === 'web') markProjectUnsynced(id, body.timestamp);
      const projectName = backupCopyName(body.projectName, new Date());
      await writer.store(id, withOwnLedger({ ...body, projectName }));
    }
    // Forgotten only now: a full disk may have refused the copy.
    unread.delete(projectId);
  }

  function fromSettings(projectId: string): unknown {
    try {
      return JSON.parse(database.lsGet(projectKey(projectId)) ?? 'null');
    } catch (error) {
      loadLog.warn('localStorage parse failed:', error);
      return null;
    }
  }

  const settingsIds = () =>
    database.lsKeys(settingsPrefixes.project).map(key => key.slice(settingsPrefixes.project.length));

  return {
    place,

    /** Null when there is none or it can't be read. */
    async read(projectId: string) {
      const standIn = readStoredBody(fromSettings(projectId));
      if (standIn && (await place()) === 'settings') return standIn;
      const stored = readStoredBody(await fromDatabase(projectId));
      // After a damaged database was replaced, the newest copy still lies where it was kept meanwhile.
      return standIn && !(stored && stored.timestamp > standIn.timestamp) ? standIn : stored;
    },

    /** `opened` is the version that the record was made from. */
    async write(projectId: string, record: StudioProject, opened?: ProjectVersion) {
      if ((await place()) === 'database') {
        await keepUnread(projectId, opened);
        await writer.store(projectId, record).catch(error => {
          saveLog.error('IndexedDB save failed:', error);
          throw error;
        });
        database.lsDelete(projectKey(projectId));
        return;
      }
      try {
        database.lsSet(projectKey(projectId), JSON.stringify({ ...record, savedAt: Date.now() }));
      } catch (error) {
        saveLog.error('localStorage save failed:', error);
        throw error;
      }
    },

    async remove(projectId: string) {
      const isFallback = (await place()) === 'settings';
      database.lsDelete(projectKey(projectId));
      try {
        await writer.remove(projectId);
      } catch (error) {
        if (!isFallback) throw error;
      }
    },

    async listIds() {
      if ((await place()) === 'settings') return settingsIds();
      try {
        const stored = await (await database.getDB()).getAllKeys('projects');
        return [...new Set([...stored, ...settingsIds()])];
      } catch (error) {
        idLog.warn('IDB unavailable, skip:', errorMessage(error));
        return [];
      }
    },

    /** Hands over one body after the other, so that never two are in memory. */
    async visitAll(visit: (projectId: string, body: unknown) => void) {
      if ((await place()) === 'settings') {
        for (const id of settingsIds()) visit(id, fromSettings(id));
        return;
      }
      try {
        const stored = readableRecords(await database.getDB(), 'projects');
        for await (const [id, body] of stored) visit(id, body);
      } catch (error) {
        metaLog.warn('IDB unavailable, skip:', errorMessage(error));
      }
    },
  };
}

export type LocalBodies = ReturnType<typeof createLocalBodies>;
