import type { StudioDatabase } from '@/storage/database/schema';
import type { ProjectRecord } from '@/storage/projects/records';

/** Resolves once the record is on the disk: what was reported as saved must survive a power failure. */
export async function putProject(
  database: StudioDatabase,
  projectId: string,
  record: ProjectRecord,
): Promise<void> {
  const transaction = database.transaction('projects', 'readwrite', { durability: 'strict' });
  await Promise.all([transaction.store.put(record, projectId), transaction.done]);
}
