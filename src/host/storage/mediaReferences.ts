import { join, posix, win32 } from 'node:path';
import { fileURLToPath } from 'node:url';
import { isContentHash } from '@/common/contentHash';
import { isMediaFolder } from '@/common/mediaFolders';
import { isPlainFileName } from './fileNames';

/** Where references lead to. */
export interface MediaPlaces {
  platform: NodeJS.Platform;
  /** Empty while no storage root is set. */
  rootPath: string;
  cacheDir: string;
  /** The roots that the user has left. Their files stay there. */
  formerRoots?: readonly string[];
  /** The former roots with projects that may lie nowhere else. */
  uncopiedRoots?: readonly string[];
}

/** The folders of files that are named after their hash, in the order in which they are searched. */
export function assetFolders({ rootPath, cacheDir, formerRoots = [] }: MediaPlaces): string[] {
  const inRoot = (root: string) => join(root, 'assets');
  return [...(rootPath ? [inRoot(rootPath)] : []), cacheDir, ...formerRoots.map(inRoot)];
}

/** A file of the asset cache: its hash and an extension. */
export function isCacheName(name: string): boolean {
  return /^[a-f0-9]{32,}\.\w+$/.test(name);
}

/** The decoded text; nothing when the encoding is malformed. */
export function decodePercent(text: string): string | undefined {
  try {
    return decodeURIComponent(text);
  } catch {
    return undefined;
  }
}

/** The content hash that an address of the form `asset://<hash>` names. */
export function hashOfAddress(address: unknown): string | undefined {
  const text = typeof address === 'string' && /^asset:\/*(.*)$/is.exec(address)?.[1];
  const hash = text && decodePercent(text)?.replace(/^\/+/, '');
  return hash && isContentHash(hash) ? hash : undefined;
}

/**
 * Whether a path leads to another computer where the user keeps no media. Windows logs in there before it looks for the
 * file, and so tells whoever runs it the user's name and a hash of his password.
 */
export function isForeignShare(path: string, { platform, rootPath, formerRoots = [] }: MediaPlaces): boolean {
  if (platform !== 'win32' || !/^[\\/]{2}/.test(path)) return false;
  const ways = [rootPath, ...formerRoots].filter(Boolean).map(root => win32.relative(root, path));
  return !ways.some(way => !win32.isAbsolute(way) && way.split('\\')[0] !== '..');
}

const isElsewhere = (text: string) => /^(https?|blob|data):/i.test(text);

/**
 * The absolute path that an `asset:` or `file:` address or a path stands for, whether or not a file is there. Nothing
 * for media that lie elsewhere or on somebody else's computer, and for a name that climbs out of its folder.
 */
export function mapMediaReferenceToPath(reference: unknown, places: MediaPlaces): string | undefined {
  const { platform, rootPath, cacheDir } = places;
  if (typeof reference !== 'string' || reference === '' || isElsewhere(reference)) return undefined;
  const windows = platform === 'win32';
  const paths = windows ? win32 : posix;

  let path: string | undefined = reference;
  if (/^file:/i.test(reference)) {
    path = pathOfFileUrl(reference, windows);
  } else if (/^asset:/i.test(reference)) {
    const text = decodePercent(reference.replace(/^asset:(\/\/)?/i, ''));
    if (text === undefined || isElsewhere(text.replace(/^\/+/, ''))) return undefined;
    const name = windows ? windowsName(text) : text;
    if (paths.isAbsolute(name)) path = name;
    else if (name.split(/[\\/]/).includes('..')) return undefined;
    else if (isCacheName(name)) path = paths.join(cacheDir, name);
    else path = rootPath ? paths.join(rootPath, 'assets', name) : undefined;
  }
  return path && paths.isAbsolute(path) && !isForeignShare(path, places) ? paths.resolve(path) : undefined;
}

/**
 * "/C:/dir/a.png", "C:/dir/a.png" and "c/dir/a.png" alike: a browser takes the drive for a host's name. A network share
 * keeps its two slashes.
 */
const windowsName = (text: string) =>
  text
    .replace(/^\/(?!\/)|^\/+(?=[a-z][:/])/i, '')
    .replace(/^[a-z](?=\/)/i, drive => `${drive.toUpperCase()}:`)
    .replaceAll('/', '\\');

function pathOfFileUrl(address: string, windows: boolean): string | undefined {
  try {
    return fileURLToPath(address, { windows });
  } catch {
    return undefined;
  }
}

/**
 * The place under the current root of a media file that was written under an earlier one, perhaps on another system.
 * Nothing when the path names no file of a media folder, or is that place already.
 */
export function rebaseOntoStorageRoot(path: string, rootPath: string): string | undefined {
  const [folder, name = ''] = path.split(/[\\/]+/).slice(-2);
  if (!rootPath || !isMediaFolder(folder) || !isPlainFileName(name)) return undefined;
  const rebased = join(rootPath, folder, name);
  return rebased === path ? undefined : rebased;
}
