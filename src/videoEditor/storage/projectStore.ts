import { damagedCutKey, EDITOR_DB_NAMES, EDITOR_STORE_NAMES } from '@/common/editorStores';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { ObjectStoreAdapter } from '@/common/ObjectStoreAdapter';
import { CURRENT_PROJECT_VERSION, type EditorProject, type ProjectMetadata } from '../model/project';
import { projectMigrations } from './migrations/projectMigrations';
import { runProjectMigrations } from './migrations/runProjectMigrations';
import type { StoredEditorProject } from './records';
import { fromStoredProject, readProjectMetadata, toStoredProject } from './storedForm';

const log = createLog('storage');

const newestFirst = (a: ProjectMetadata, b: ProjectMetadata) => b.updatedAt.getTime() - a.updatedAt.getTime();

function hasMetadata(record: StoredEditorProject): boolean {
  if (isRecord(record.metadata)) return true;
  log.warn('Skipping malformed project entry (missing metadata):', record);
  return false;
}

export class NewerProjectError extends Error {}

/** One record for each project. Nothing is read before the migrations have run. */
export function createProjectStore() {
  const records = new ObjectStoreAdapter<StoredEditorProject>({
    dbName: EDITOR_DB_NAMES.projects,
    storeName: EDITOR_STORE_NAMES.projects,
  });
  const damagedRecords = new ObjectStoreAdapter<{ version: number; record: StoredEditorProject }>({
    dbName: EDITOR_DB_NAMES.projects,
    storeName: EDITOR_STORE_NAMES.projects,
  });
  let migrationsPromise: Promise<unknown> | null = null;

  function ensureMigrations() {
    migrationsPromise ??= runProjectMigrations({ migrations: projectMigrations });
    return migrationsPromise;
  }

  /** A damaged record is left out, and keeps no other from the list. */
  async function readAll<Item>(read: (record: StoredEditorProject) => Item): Promise<Item[]> {
    await ensureMigrations();
    return (await records.getAll()).filter(hasMetadata).flatMap(record => {
      try {
        return [read(record)];
      } catch (error) {
        log.warn('Skipping unreadable project entry:', record.metadata.id, error);
        return [];
      }
    });
  }

  function readProject(record: StoredEditorProject, onLeftOut?: () => void): EditorProject {
    // Read as the current layout and saved again, another one would be ruined.
    if (!(record.version >= CURRENT_PROJECT_VERSION))
      throw new Error(`项目未能从 v${record.version ?? 0} 升级到 v${CURRENT_PROJECT_VERSION}`);
    if (record.version > CURRENT_PROJECT_VERSION)
      throw new NewerProjectError('剪辑由较新版本的 Tavrel 保存，请先更新 Tavrel');
    return fromStoredProject(record, onLeftOut);
  }

  return {
    async saveProject({ project }: { project: EditorProject }): Promise<void> {
      await records.set({ key: project.metadata.id, value: toStoredProject(project) });
    },

    /** Leaves out damaged clips, and keeps the record as it was beside the one that is saved next. */
    async loadProject({
      id,
    }: {
      id: string;
    }): Promise<{ project: EditorProject; isDamaged: boolean } | null> {
      await ensureMigrations();
      const record = await records.get(id);
      if (!record || !hasMetadata(record)) return null;
      let isDamaged = false;
      const project = readProject(record, () => {
        isDamaged = true;
      });
      if (isDamaged)
        await damagedRecords.set({ key: damagedCutKey(id), value: { version: record.version, record } });
      return { project, isDamaged };
    },

    /** A damaged record counts, so that nothing new is created in its place. */
    async projectExists({ id }: { id: string }): Promise<boolean> {
      if (!id) return false;
      await ensureMigrations();
      return (await records.get(id)) !== null;
    },

    async loadAllProjects(): Promise<EditorProject[]> {
      return (await readAll(record => readProject(record))).sort((a, b) =>
        newestFirst(a.metadata, b.metadata),
      );
    },

    async loadAllProjectsMetadata(): Promise<ProjectMetadata[]> {
      return (await readAll(readProjectMetadata)).sort(newestFirst);
    },

    /** The record only; its media go by `deleteProjectMedia`. */
    async deleteProject({ id }: { id: string }): Promise<void> {
      await Promise.all([records.remove(id), records.remove(damagedCutKey(id))]);
    },

    /** The projects' records only. */
    clearAllData: () => records.clear(),

    countProjects: async () => (await records.list()).filter(key => !key.endsWith(damagedCutKey(''))).length,
  };
}
