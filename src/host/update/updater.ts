import { existsSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { UpdateEvent } from '@/common/bridge/updateApi';
import { errorCode, errorMessage } from '@/common/errors';
import { compareVersions } from '@/common/versions';
import { renamePatiently } from '../storage/replaceFile';
import { manifestVersion } from './appVersion';
import { damagedArchive, type Feed, type FeedEntry } from './feed';
import { hostScript, type Releases } from './releases';
import { describeUpdateFailure } from './updateErrors';
import type { UpdateLog } from './updateLog';

const isDiskFull = (error: unknown) => errorCode(error) === 'ENOSPC';

interface UpdaterParts {
  releases: Releases;
  runningVersion: string;
  send(event: UpdateEvent): void;
  updateLog: UpdateLog;
}

/** Brings the feed's release onto this machine, checked and unpacked. Which release runs is not its business. */
export function createUpdater({ releases, runningVersion, send, updateLog }: UpdaterParts) {
  let running: Promise<void> | undefined;
  let downloaded: string | undefined;

  /** Tells the progress at each whole percent. */
  function progressOf(total: number) {
    const started = Date.now();
    let told = -1;
    return (transferred: number) => {
      const percent = Math.floor((transferred / total) * 100);
      if (percent === told) return;
      told = percent;
      const speed = Math.round((transferred * 1000) / Math.max(Date.now() - started, 1));
      send({ type: 'download-progress', percent, transferred, total, speed });
    };
  }

  async function unpack(archive: string, folder: string, version: string) {
    const { unpackRelease } = await import('./archive');
    try {
      await unpackRelease(archive, folder);
      if (manifestVersion(join(folder, 'app')) !== version || !existsSync(join(folder, hostScript))) {
        throw new Error(`not a release of ${version}`);
      }
    } catch (error) {
      updateLog('error', errorMessage(error));
      throw new Error(isDiskFull(error) ? '磁盘空间不足，无法解压安装包。' : damagedArchive);
    }
  }

  /** Under its own name a release is whole or absent. */
  async function fetchRelease(feed: Feed, entry: FeedEntry) {
    const work = join(releases.folder, 'incoming');
    const remove = (folder: string) => rm(folder, { recursive: true, force: true });
    const archive = join(work, `${entry.sha256}.zip`);
    if (!existsSync(archive)) await remove(work);
    await mkdir(work, { recursive: true });
    let isToGoOn = false;
    try {
      await feed.download(entry, archive, progressOf(entry.size)).catch(error => {
        // The part that came before the connection broke is still good. On a full disk others need the room more.
        isToGoOn = existsSync(archive) && !isDiskFull(error);
        throw error;
      });
      await unpack(archive, join(work, 'release'), entry.version);
      await remove(releases.folderOf(entry.version));
      await renamePatiently(join(work, 'release'), releases.folderOf(entry.version)).catch(error => {
        isToGoOn = true;
        throw error;
      });
    } finally {
      // A virus scanner may hold the archive still. The next download removes it.
      if (!isToGoOn) await remove(work).catch(() => {});
    }
  }

  async function update(feed: Feed) {
    send({ type: 'checking' });
    const entry = await feed.latest();
    const { version } = entry;
    if (compareVersions(version, runningVersion) <= 0) return send({ type: 'not-available' });
    downloaded = undefined;
    send({ type: 'available', version });
    if (!releases.has(version)) await fetchRelease(feed, entry);
    downloaded = version;
    send({ type: 'downloaded', version });
  }

  return {
    /** The version that is ready to be installed. */
    downloaded: () => downloaded,
    /** Downloads an update, and joins a download that runs. Never rejects. */
    download(feed: Feed): Promise<void> {
      running ??= update(feed)
        .catch(error => send({ type: 'error', message: describeUpdateFailure(error) }))
        .finally(() => {
          running = undefined;
        });
      return running;
    },
  };
}
