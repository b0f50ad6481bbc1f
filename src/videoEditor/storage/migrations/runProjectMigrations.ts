import { wait } from '@/common/async';
import { removeDatabase } from '@/common/databases';
import { EDITOR_DB_NAMES, EDITOR_STORE_NAMES } from '@/common/editorStores';
import { ObjectStoreAdapter } from '@/common/ObjectStoreAdapter';
import { editorLog } from '../../log';
import {
  type MigrationState,
  NOT_MIGRATING,
  type Plain,
  type ProjectMigration,
  readMigrationProjectId,
  readMigrationProjectName,
  readMigrationVersion,
} from './records';

/** A dialog that only flashes looks like a fault. */
export const MIGRATION_MIN_DISPLAY_MS = 400;

let legacyCleanup: Promise<void> | undefined;

/**
 * Brings every stored project to the last step's version. Each step is written at once, so a run that is cut off
 * resumes there. A record whose step fails stays at the version it reached, and the others go on.
 */
export async function runProjectMigrations({
  migrations,
  onProgress,
}: {
  migrations: readonly ProjectMigration[];
  onProgress?: (state: MigrationState) => void;
}): Promise<{ migratedCount: number }> {
  legacyCleanup ??= removeDatabase(EDITOR_DB_NAMES.legacyMeta).catch(() => {});
  await legacyCleanup;
  const records = new ObjectStoreAdapter<Plain>({
    dbName: EDITOR_DB_NAMES.projects,
    storeName: EDITOR_STORE_NAMES.projects,
  });
  const steps = migrations.toSorted((a, b) => a.from - b.from);
  let migratedCount = 0;
  let shownSince: number | undefined;

  async function migrate(projectId: string, stored: Plain, fromVersion: number) {
    let [project, version] = [stored, fromVersion];
    for (const step of steps) {
      if (step.from !== version) continue;
      const result = await step.run({ projectId, project });
      if (result.skipped) return;
      await records.set({ key: projectId, value: result.project });
      await result.cleanUp?.();
      migratedCount++;
      [project, version] = [result.project, step.to];
    }
  }

  for (const record of await records.getAll()) {
    const projectId = readMigrationProjectId(record);
    const fromVersion = readMigrationVersion(record);
    const toVersion = steps.at(-1)?.to ?? fromVersion;
    if (!projectId || fromVersion >= toVersion) continue;
    shownSince ??= performance.now();
    onProgress?.({
      isMigrating: true,
      fromVersion,
      toVersion,
      projectName: readMigrationProjectName(record),
    });
    await migrate(projectId, record, fromVersion).catch(error =>
      editorLog.error(`Failed to migrate project ${projectId}:`, error),
    );
  }

  if (onProgress && shownSince !== undefined)
    await wait(Math.max(0, shownSince + MIGRATION_MIN_DISPLAY_MS - performance.now()));
  onProgress?.(NOT_MIGRATING);
  return { migratedCount };
}
