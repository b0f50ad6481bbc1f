/*
 * Supplies the read-only list of project migrations, which has no entries.
 */
import type { ProjectMigration } from './records';

export const projectMigrations: readonly ProjectMigration[] = [];
