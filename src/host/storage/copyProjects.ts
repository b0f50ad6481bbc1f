import { mkdir, readdir, stat, utimes } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { createLog } from '@/common/log';
import { whenMissing } from './collection/files';
import { indexName } from './projectFileHandlers';
import { copyContent, replaceFile } from './replaceFile';

const log = createLog('storage');

async function copyNewer(source: string, target: string): Promise<void> {
  const { mtimeMs, atime, mtime } = await stat(source);
  const present = await stat(target).catch(whenMissing);
  // An index that is there knows projects of its own; the page adds those that it lists.
  if (present && (present.mtimeMs >= mtimeMs || basename(target) === indexName)) return;
  await mkdir(dirname(target), { recursive: true });
  await replaceFile(target, part => copyContent(source, part));
  await utimes(target, atime, mtime);
}

/**
 * Gives another storage root the projects of the one that is left, also those in the recycle bin. Of two files of one
 * project the newer stays. False when some couldn't be copied, as from a disk that is away.
 */
export async function copyProjects(from: string, to: string): Promise<boolean> {
  let isWhole = true;
  const note = (error: unknown) => {
    log.warn('旧文件夹里的项目未能全部复制:', from, error);
    isWhole = false;
  };
  const names = await readdir(join(from, 'projects')).catch(whenMissing).catch(note);
  for (const name of names ?? [])
    if (name.endsWith('.json'))
      await copyNewer(join(from, 'projects', name), join(to, 'projects', name)).catch(note);
  return isWhole;
}
