/*
 * Finds the files that a collection may consider, and later tells whether they are still the same.
 * A scan notes size and modification time for each file, and `isUnchanged` compares both before
 * anything is moved. Sidecars carry their medium's path, so that the decision about a medium takes
 * them along.
 */
import { readdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { MediaGcPlanResult } from '@/common/bridge/mediaGcApi';
import { hostFileKind, mediaFolders } from '@/common/mediaFolders';
import type { MediaPlaces } from '../mediaReferences';
import { examine, whenMissing } from './files';

export interface GcCandidate {
  abs: string;
  size: number;
  mtime: number;
  /** For a sidecar, its medium. */
  parent?: string;
}

/** A file is written a while before a saved record names it. */
export const minimumAgeMs = 10 * 60_000;

const isLitter = (name: string) =>
  /^(\.DS_Store|Thumbs\.db|desktop\.ini|\._.*)$/i.test(name) || hostFileKind(name) === 'temporary';

/** The files that the studio has written, in folders that hold nothing else. */
export async function scanCandidateFiles({ rootPath, cacheDir }: MediaPlaces, now: number) {
  const files: GcCandidate[] = [];
  const skippedDirs: MediaGcPlanResult['skippedDirs'] = [];
  for (const folder of [...mediaFolders.map(name => join(rootPath, name)), cacheDir]) {
    // The first `catch` turns a missing folder into undefined, which counts as empty. The second
    // turns other failures into null, which reports the folder as unreadable.
    const listed = await readdir(folder, { withFileTypes: true })
      .catch(whenMissing)
      .catch(() => null);
    const entries = (listed ?? []).filter(({ name }) => !isLitter(name));
    // One subfolder or unknown file is enough to leave the whole folder out.
    if (listed === null || entries.some(entry => !entry.isFile() || !hostFileKind(entry.name))) {
      skippedDirs.push({ dir: basename(folder), reason: listed ? 'mixed' : 'unreadable' });
      continue;
    }
    for (const { name } of entries) {
      const abs = join(folder, name);
      const stats = await examine(abs).catch(() => undefined);
      if (!stats?.isFile() || now - stats.mtimeMs < minimumAgeMs) continue;
      // `c.mp3.json` gets the parent `c.mp3`.
      const parent = hostFileKind(name) === 'sidecar' ? abs.slice(0, -'.json'.length) : undefined;
      files.push({ abs, size: stats.size, mtime: stats.mtimeMs, parent });
    }
  }
  return { files, skippedDirs };
}

/** The media that pass, each with its sidecar. */
export function withSidecars(
  files: readonly GcCandidate[],
  passes: (file: GcCandidate) => boolean,
): GcCandidate[] {
  // Only media are asked. A sidecar whose medium doesn't pass, or isn't in the list, drops out.
  const media = new Set(files.filter(file => !file.parent && passes(file)).map(({ abs }) => abs));
  return files.filter(({ abs, parent }) => media.has(parent ?? abs));
}

export async function isUnchanged({ abs, size, mtime }: GcCandidate): Promise<boolean> {
  const stats = await examine(abs).catch(() => undefined);
  return Boolean(stats?.isFile() && stats.size === size && stats.mtimeMs === mtime);
}
