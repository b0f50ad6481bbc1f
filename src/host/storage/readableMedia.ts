import { realpath as slowRealpath } from 'node:fs';
import { realpath } from 'node:fs/promises';
import { dirname, extname, join } from 'node:path';
import { promisify } from 'node:util';
import { codedError } from '@/common/errors';
import { mediaFolders } from '@/common/mediaFolders';
import { mediaKindForExtension } from '@/common/mediaTypes';
import { hasCode } from './collection/files';
import { isForeignShare, type MediaPlaces } from './mediaReferences';

/** Media that the store doesn't keep as they are, but that users bring along to have them converted. */
const foreignMedia = new Set(
  '3gp aif aiff amr caf exr flv hdr heif jfif m2ts mpeg mpg mxf oga ogv psd tif wma wmv'.split(' '),
);

function isMediumName(path: string): boolean {
  const extension = extname(path).slice(1).toLowerCase();
  return (mediaKindForExtension(extension) ?? 'other') !== 'other' || foreignMedia.has(extension);
}

/** Windows can't answer for some RAM disks, where Node finds out by itself. */
const realPathOf = (path: string) =>
  realpath(path)
    .catch(error => (hasCode(error, 'ENOENT') ? undefined : promisify(slowRealpath)(path)))
    .catch(() => undefined);

/**
 * Whether a file that a document names may be read. Documents come from other people too, and what they name is
 * shown, packed and uploaded: so media are read wherever they lie, and other files only where the studio keeps what was
 * imported. Links are followed first, since a link can have any name and lie anywhere.
 */
export async function isReadableMedium(path: string, places: MediaPlaces): Promise<boolean> {
  const { rootPath, cacheDir, formerRoots = [] } = places;
  if (isForeignShare(path, places)) return false;
  const real = await realPathOf(path);
  if (!real) return false;
  if (isMediumName(real)) return true;
  const roots = [rootPath, ...formerRoots].filter(Boolean);
  const stores = [cacheDir, ...roots.flatMap(root => mediaFolders.map(name => join(root, name)))];
  return (await Promise.all(stores.map(realPathOf))).includes(dirname(real));
}

/** For members that are given a plain path. */
export async function requireReadableMedium(path: string, places: MediaPlaces): Promise<string> {
  if (await isReadableMedium(path, places)) return path;
  throw codedError('NOT_READABLE_MEDIUM', `文件不存在，或不是媒体文件：${path}`);
}
