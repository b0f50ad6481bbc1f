/**
 * The saves that a version of a project goes back on: of each installation its last one. Two computers can share a
 * storage folder, and neither may write over what it has never seen.
 */
export type SavedBy = Readonly<Record<string, number>>;

export interface ProjectVersion {
  /** Missing in versions of earlier studios. */
  savedBy?: SavedBy;
  /** When it was saved. */
  timestamp?: number;
}

export const savesIn = ({ savedBy, timestamp }: ProjectVersion): SavedBy =>
  savedBy ?? (timestamp ? { unknown: timestamp } : {});

/** For a version that takes the other's place: it counts as the later one wherever that one lies. */
export function savesInBoth(version: ProjectVersion, other: ProjectVersion): SavedBy {
  const both = { ...savesIn(other) };
  for (const [installation, at] of Object.entries(savesIn(version)))
    both[installation] = Math.max(at, both[installation] ?? 0);
  return both;
}

/** Whether all that went into the other version was known to whoever saved this one. */
export function goesBackOn(version: ProjectVersion, other: ProjectVersion): boolean {
  const known = savesIn(version);
  return Object.entries(savesIn(other)).every(([installation, at]) => (known[installation] ?? 0) >= at);
}

/** As `goesBackOn`, where a time alone proves nothing: the older of two may hold what the newer one never saw. */
export const surelyGoesBackOn = (version: ProjectVersion, other: ProjectVersion): boolean =>
  other.savedBy ? goesBackOn(version, other) : savesIn(version).unknown === other.timestamp;
