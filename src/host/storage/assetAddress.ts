import { join } from 'node:path';
import { isContentHash } from '@/common/contentHash';
import { decodePercent, isCacheName } from './mediaReferences';

export interface AssetPlaces {
  platform: NodeJS.Platform;
  /** The built pages, with the pictures and sounds that are shipped with them. */
  pages: string;
  cacheDir: string;
  findAssetFileByHash(hash: string): Promise<string | undefined>;
}

/**
 * The path that the text after "asset://" stands for, by its form: a content hash, a file of the asset cache, a file
 * shipped with the pages, or an absolute path. Nothing when it stands for none.
 */
export async function pathOfAssetAddress(target: string, places: AssetPlaces): Promise<string | undefined> {
  const text = decodePercent(target.replace(/\/$/, ''))?.replace(/^\/+/, '/');
  if (!text || text.includes('..') || text.includes('\0')) return undefined;

  const name = text.replace(/^\//, '');
  if (isContentHash(name)) return places.findAssetFileByHash(name);
  if (isCacheName(name)) return join(places.cacheDir, name);
  if (/^\/?(comic|tts\/previews)\//.test(text)) return join(places.pages, text);
  if (places.platform !== 'win32') return text.startsWith('/') ? text : undefined;
  if (text.startsWith('/') && !/^\/[a-z]:/i.test(text)) return join(places.pages, text);
  return windowsPath(name);
}

/** "C:/dir/a.png" and "c/dir/a.png" alike. */
function windowsPath(text: string): string {
  const [drive = '', ...rest] = text.replaceAll('\\', '/').split('/');
  return [`${drive.toUpperCase().replace(/:$/, '')}:`, ...rest].join('\\');
}
