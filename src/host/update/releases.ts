import { readdirSync, rmSync, statSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { compareVersions, isVersion } from '@/common/versions';
import { readRecordFile, writeRecordFile } from './recordFile';

/** The host ends with it to be started again by the launcher. */
export const relaunchExitCode = 75;

/** Asks the launcher for a new start to win back the graphics card. The argument says that this was tried. */
export const gpuRelaunch = { exitCode: 76, argument: '--tq-relaunched-after-gpu-fallback' };

/** The host's script, seen from a release's top. */
export const hostScript = join('app', 'dist', 'host', 'main.js');

/**
 * Downloaded releases, each in `releases/<version>` of the user-data folder, and the pointer to the one that is to run.
 * The installed folder is never written to, so there always is a version to fall back on. A release is on trial until
 * its page has drawn once.
 */
export function openReleases(userData: string) {
  const folder = join(userData, 'releases');
  const pointer = join(folder, 'current');
  const folderOf = (version: string) => join(folder, version);
  const has = (version: string) =>
    (statSync(join(folderOf(version), hostScript), { throwIfNoEntry: false })?.size ?? 0) > 0;

  function isOnTrial(version: string): boolean {
    const current = readRecordFile(pointer);
    return current.version === version && current.isOnTrial === true;
  }

  return {
    folder,
    folderOf,
    has,
    isOnTrial,
    /** The version to run in place of the shipped one, if any. */
    newerThan(shipped: string): string | undefined {
      const { version } = readRecordFile(pointer);
      return isVersion(version) && compareVersions(version, shipped) > 0 && has(version)
        ? version
        : undefined;
    },
    pointAt(version: string, previous: string): void {
      writeRecordFile(pointer, { version, previous, isOnTrial: true });
    },
    /** Answers how often the release on trial was closed before its page had drawn. */
    noteEmptyClose(): number {
      const current = readRecordFile(pointer);
      const emptyCloses = (Number(current.emptyCloses) || 0) + 1;
      try {
        writeRecordFile(pointer, { ...current, emptyCloses });
      } catch {
        // On a full disk it counts as the first time.
      }
      return emptyCloses;
    },
    /** Goes back to the version before. The files that didn't start go too, so that another try downloads them anew. */
    giveUp(version: string): void {
      writeRecordFile(pointer, { version: readRecordFile(pointer).previous });
      // Windows may hold what has just run.
      rmSync(folderOf(version), { recursive: true, force: true, maxRetries: 10 });
    },
    async endTrial(version: string): Promise<void> {
      if (!isOnTrial(version)) return;
      writeRecordFile(pointer, { version });
      const older = readdirSync(folder).filter(name => isVersion(name) && compareVersions(name, version) < 0);
      await Promise.allSettled(older.map(name => rm(folderOf(name), { recursive: true, force: true })));
    },
  };
}

export type Releases = ReturnType<typeof openReleases>;
