/*
 * Keeps crash markers in one JSON file in the user data folder. Every change reads the file,
 * checks and normalises its entries, and writes the whole list back, so damaged entries disappear
 * with the next write. An empty list is stored as no file at all.
 */
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { attempt } from '@/common/attempt';
import type { CrashMarker } from '@/common/bridge/diagnosticsApi';
import { isRecord } from '@/common/isRecord';
import { writeRecordFile } from '../update/recordFile';

const limit = 20;

/**
 * Demands only the fields without which a marker is useless. The remaining ones are repaired by
 * normalizeCrashMarker.
 */
function isMarker(entry: unknown): entry is CrashMarker {
  if (!isRecord(entry)) return false;
  const texts = [entry.incidentUid, entry.kind, entry.reason];
  return texts.every(text => typeof text === 'string' && text !== '') && Number.isFinite(entry.occurredAt);
}

/**
 * Copies known fields only, so stray keys in the file go no further. A recovered of "yes" becomes
 * false, since only true counts.
 */
function normalizeCrashMarker(stored: CrashMarker): CrashMarker {
  const { incidentUid, kind, reason, occurredAt, exitCode, processType, appUptimeMs, diagnostic } = stored;
  return {
    incidentUid,
    kind,
    reason,
    occurredAt,
    ...(typeof exitCode === 'number' && { exitCode }),
    ...(typeof processType === 'string' && { processType }),
    recovered: stored.recovered === true,
    appUptimeMs: Number.isFinite(appUptimeMs) ? appUptimeMs : 0,
    diagnostic: isRecord(diagnostic) ? diagnostic : {},
  };
}

/** The markers that no page has reported yet, oldest first. It writes at once: the host may be about to end. */
export function createCrashMarkerStore(userData: () => string) {
  const file = () => join(userData(), 'crash-markers.json');

  function peek(): CrashMarker[] {
    // Content that yields no array counts as an empty list.
    const stored: unknown = attempt(() => JSON.parse(readFileSync(file(), 'utf8')));
    return Array.isArray(stored) ? stored.filter(isMarker).map(normalizeCrashMarker) : [];
  }

  function write(markers: CrashMarker[]): void {
    attempt(() => (markers.length > 0 ? writeRecordFile(file(), markers) : rmSync(file(), { force: true })));
  }

  return {
    peek,
    // With 20 markers stored, one more pushes out the oldest.
    append: (marker: CrashMarker) => write([...peek(), marker].slice(-limit)),
    clearByUids(uids: unknown): void {
      if (!Array.isArray(uids) || uids.length === 0) return;
      // The comparison is strict, so the number 5 does not clear the marker "5".
      write(peek().filter(({ incidentUid }) => !uids.includes(incidentUid)));
    },
    clearAllForTests: () => write([]),
  };
}

export type CrashMarkerStore = ReturnType<typeof createCrashMarkerStore>;
