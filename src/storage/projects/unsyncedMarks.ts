import { listSettings, readSetting, removeSetting, settingsPrefixes, writeSetting } from '@/common/settings';

/**
 * Browser edition: which projects have a local copy that the cloud doesn't hold yet, and from when. Each has a key of
 * its own, so that tabs never write over each other's marks. What a full settings store refuses is known to this page.
 */
const unstored = new Map<string, number>();

const markKey = (projectId: string) => `${settingsPrefixes.unsyncedProject}${projectId}` as const;

function markedAt(projectId: string): number | undefined {
  const stored = readSetting(markKey(projectId));
  return unstored.get(projectId) ?? (stored === null ? undefined : Number(stored));
}

/** The copy saved at `timestamp` is not in the cloud yet. */
export function markProjectUnsynced(projectId: string, timestamp: number): void {
  unstored.delete(projectId);
  if (!writeSetting(markKey(projectId), String(timestamp))) unstored.set(projectId, timestamp);
}

export function hasUnsyncedLocalCopy(projectId: string): boolean {
  return markedAt(projectId) !== undefined;
}

/**
 * The copy saved at `timestamp` has reached the cloud; a mark of a later save stays. Without a timestamp the mark goes.
 */
export function clearProjectUnsynced(projectId: string, timestamp = Number.POSITIVE_INFINITY): void {
  if ((markedAt(projectId) ?? 0) > timestamp) return;
  unstored.delete(projectId);
  removeSetting(markKey(projectId));
}

export function unsyncedProjectIds(): string[] {
  const stored = listSettings(settingsPrefixes.unsyncedProject).map(key =>
    key.slice(settingsPrefixes.unsyncedProject.length),
  );
  return [...new Set([...unstored.keys(), ...stored])];
}

export const countUnsyncedProjects = (): number => unsyncedProjectIds().length;
