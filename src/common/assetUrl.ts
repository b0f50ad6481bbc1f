/**
 * Asset URLs: how pages, projects and the host name a stored media file.
 *
 *     asset://<hash>              bytes known by their SHA-256 alone
 *     asset://<hash>.<extension>  a file of the asset cache
 *     asset:///<absolute path>    any file on disk, normally below the storage root
 */
import { isContentHash } from './contentHash';

/**
 * Whoever asks for an asset with this in `Accept` gets the file as it is stored. Others get a bitmap in place of a
 * vector picture.
 */
export const storedForm = 'application/octet-stream';

/**
 * The asset URL of an absolute path, or of the bare hash that stands for a path in the browser edition. Only the
 * characters that would end or change the path are encoded, so that ordinary paths stay readable.
 */
export function toAssetUrl(path: string): string {
  if (isContentHash(path)) return `asset://${path}`;
  const encoded = path
    .replace(/\\/g, '/')
    .replace(/[%#?]/g, character => encodeURIComponent(character))
    .replace(/^\/+(?=[A-Za-z]:\/)/, '');
  return encoded.startsWith('/') ? `asset://${encoded}` : `asset:///${encoded}`;
}

/** Percent-decoded; a text that doesn't decode, such as "100%", stands as it is. */
export function decodeAssetText(text: string): string {
  if (!text.includes('%')) return text;
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/**
 * The file path behind an asset URL, as the platform writes it. A text that is no asset URL is taken for a path.
 */
export function toPlatformFilePath(url: string, platform: string): string {
  if (!url.startsWith('asset://')) return url;
  const path = decodeAssetText(url.slice('asset://'.length));
  if (platform !== 'win32') return path;
  // A network share keeps its two slashes.
  return path.replace(/^\/+(?=[A-Za-z]:)/, '').replace(/\//g, '\\');
}

export function isAssetReference(url: string): boolean {
  return url.startsWith('asset:');
}

/** The hash of a content-addressed asset URL, with or without an extension; nothing for any other URL. */
export function assetHashOf(url: string): string | undefined {
  return /^asset:\/\/([a-f0-9]{64})(?:\.\w+)?$/.exec(url)?.[1];
}

/** A content-addressed asset URL without its extension; any other URL as it is. */
export function canonicalAssetUrl(url: string): string {
  const hash = assetHashOf(url);
  return hash ? `asset://${hash}` : url;
}

/** Whether an asset URL names a stored file, and doesn't wrap an address that needs none. */
export function isLocalAssetUrl(url: string): boolean {
  const rest = /^asset:\/*([^/].*)$/s.exec(url)?.[1];
  return rest !== undefined && !/^(data|blob|https?):/i.test(decodeAssetText(rest));
}
