import { mkdir, readdir, stat, utimes } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { goesBackOn, type ProjectVersion } from '@/common/projectVersions';
import { examine, isMacNote, readJson, whenMissing } from './collection/files';
import { ignoreDamaged } from './collection/sharedRoot';
import { indexName } from './projectFileHandlers';
import { copyContent, replaceFile } from './replaceFile';

const log = createLog('storage');

/** A file's version. One that can't be read stands behind every other. */
async function readVersion(path: string): Promise<ProjectVersion> {
  const version = await readJson(path).catch(ignoreDamaged);
  return isRecord(version) ? version : {};
}

async function copyNewer(source: string, target: string): Promise<void> {
  const { atime, mtime } = await stat(source);
  if (await examine(target)) {
    // An index that is there knows projects of its own; the page adds those that it lists.
    if (basename(target) === indexName) return;
    const [own, present] = [await readVersion(source), await readVersion(target)];
    if (goesBackOn(present, own)) return;
    if (!goesBackOn(own, present)) throw new Error('另一台电脑也改过这个项目');
  }
  await mkdir(dirname(target), { recursive: true });
  await replaceFile(target, part => copyContent(source, part));
  await utimes(target, atime, mtime);
}

/**
 * Gives another storage root the projects of the one that is left, also those in the recycle bin. Of two files of one
 * project the later version stays. False when some couldn't be copied, as from a disk that is away, or because the
 * folder has a version that goes back on another one.
 */
export async function copyProjects(from: string, to: string): Promise<boolean> {
  let isWhole = true;
  const note = (error: unknown) => {
    log.warn('旧文件夹里的项目未能全部复制:', from, error);
    isWhole = false;
  };
  const names = await readdir(join(from, 'projects')).catch(whenMissing).catch(note);
  for (const name of names ?? [])
    if (name.endsWith('.json') && !isMacNote(name))
      await copyNewer(join(from, 'projects', name), join(to, 'projects', name)).catch(note);
  return isWhole;
}
