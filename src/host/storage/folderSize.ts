import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { mapWithLimit } from '@/common/async';

export interface FolderSize {
  size: number;
  fileCount: number;
}

const nothing: FolderSize = { size: 0, fileCount: 0 };

const sum = (sizes: FolderSize[]) =>
  sizes.reduce((a, b) => ({ size: a.size + b.size, fileCount: a.fileCount + b.fileCount }), nothing);

/** All files below a folder. Links are not followed; what can't be read counts as nothing. */
export async function measureFolder(folder: string): Promise<FolderSize> {
  const entries = await readdir(folder, { withFileTypes: true });
  const sizes = await mapWithLimit(entries, 8, async entry => {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) return measureFolder(path).catch(() => nothing);
    if (!entry.isFile()) return nothing;
    return lstat(path).then(
      ({ size }) => ({ size, fileCount: 1 }),
      () => nothing,
    );
  });
  return sum(sizes);
}

/** Folders that don't exist count as nothing. */
export async function measureFolders(folders: readonly string[]): Promise<FolderSize> {
  return sum(await Promise.all(folders.map(folder => measureFolder(folder).catch(() => nothing))));
}
