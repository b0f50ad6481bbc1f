import { readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { failedAt } from '@/common/errors';
import { assetExtensions } from '@/common/mediaTypes';
import { collectPathRefs } from '@/common/pathRefs';
import { pathExists } from '../../pathExists';
import {
  assetFolders,
  type MediaPlaces,
  mapMediaReferenceToPath,
  rebaseOntoStorageRoot,
} from '../mediaReferences';
import { comparablePath } from '../paths';
import type { RootPresence } from '../rootPresence';
import { isMacNote, readJson, whenMissing } from './files';

/** Every place at which a reference may find its file, whether one is there or not. */
function candidatePathsForReference(reference: string, places: MediaPlaces): string[] {
  const hash = /^asset:\/*([a-f0-9]{64})(\.\w+)?\/?([?#].*)?$/i.exec(reference)?.[1]?.toLowerCase();
  if (hash)
    return assetFolders(places).flatMap(folder =>
      assetExtensions.map(extension => join(folder, `${hash}.${extension}`)),
    );
  // Older projects hold addresses that were never encoded, and players add a time or a version behind one.
  const forms = [reference, reference.replace(/[?#].*$/, ''), reference.replace(/^(asset|file):\/\//i, '')];
  const paths = forms.flatMap(form => mapMediaReferenceToPath(form, places) ?? []);
  return paths.flatMap(path => [path, rebaseOntoStorageRoot(path, places.rootPath) ?? path]);
}

/** Answers whether one of the references names a path. */
export function namedBy(references: Iterable<unknown>, places: MediaPlaces): (path: string) => boolean {
  const paths = new Set<string>();
  for (const reference of references) {
    if (typeof reference !== 'string') continue;
    for (const path of candidatePathsForReference(reference, places)) paths.add(comparablePath(path));
  }
  return path => paths.has(comparablePath(path));
}

/** Fails unless every file of the folder could be read whole. */
export async function scanReferenceFolder(
  folder: string,
  label: '项目' | '对话',
  found: Set<string>,
): Promise<void> {
  const refuse = (reason: string) => Promise.reject(new Error(`${reason}，本次不清理`));
  const names = await readdir(folder)
    .catch(whenMissing)
    .catch(() => refuse(`${label}目录 ${folder} 无法读取`));
  for (const name of names ?? []) {
    if (/\.json\.icloud$/i.test(name)) return refuse(`有${label}文件尚未从 iCloud 下载完成（${name}）`);
    if (/\.json\.(tmp|part)$/i.test(name)) return refuse(`有${label}文件正在写入（${name}）`);
    if (isMacNote(name) || !/\.json$/i.test(name)) continue;
    const content = await readJson(join(folder, name)).catch(() => refuse(`${label}文件 ${name} 无法读取`));
    try {
      collectPathRefs(content, found);
    } catch (error) {
      throw failedAt(`${label}文件 ${name}`, error);
    }
  }
}

/** False when the projects of a root that was left can't be read whole. */
export async function scanFormerRoot(
  root: string,
  presence: RootPresence,
  found: Set<string>,
): Promise<boolean> {
  // A root that was deleted has no files; with its disk, the folder around it would be away too.
  if (presence === 'away') return !(await pathExists(root)) && pathExists(dirname(root));
  return (
    presence === 'there' &&
    scanReferenceFolder(join(root, 'projects'), '项目', found).then(
      () => true,
      () => false,
    )
  );
}
