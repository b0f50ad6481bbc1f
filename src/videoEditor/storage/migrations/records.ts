import { isRecord } from '@/common/isRecord';

/** Stored data of any age. Nothing about its fields can be taken for granted. */
export type Plain = Record<string, unknown>;

export interface MigrationResult {
  project: Plain;
  skipped: boolean;
  reason?: string;
  /** Removes what the record no longer needs. It runs once the record is stored, and never fails. */
  cleanUp?: () => Promise<void>;
}

export interface ProjectMigration {
  from: number;
  to: number;
  run(input: { projectId: string; project: Plain }): Promise<MigrationResult>;
}

export interface MigrationState {
  isMigrating: boolean;
  fromVersion: number | null;
  toVersion: number | null;
  projectName: string | null;
}

export const NOT_MIGRATING: MigrationState = {
  isMigrating: false,
  fromVersion: null,
  toVersion: null,
  projectName: null,
};

export const asRecord = (value: unknown): Plain => (isRecord(value) ? value : {});
export const asList = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
export const recordsIn = (value: unknown): Plain[] => asList(value).filter(isRecord);
export const asText = (value: unknown) => (typeof value === 'string' ? value : undefined);
export const asNumber = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined;

export function readMigrationProjectId(project: Plain): string | null {
  return asText(project.id) || asText(asRecord(project.metadata).id) || null;
}

export function readMigrationProjectName(project: Plain): string | null {
  return asText(asRecord(project.metadata).name) || asText(project.name) || null;
}

/**
 * The first two layouts had no version. A later record that has lost its number counts as 0 too: the first step
 * skips it, whereas the second would empty its scenes.
 */
export function readMigrationVersion(project: Plain): number {
  const scenes = recordsIn(project.scenes);
  const isSecondLayout = scenes.length > 0 && !scenes.some(scene => isRecord(scene.tracks));
  return asNumber(project.version) ?? (isSecondLayout ? 1 : 0);
}
