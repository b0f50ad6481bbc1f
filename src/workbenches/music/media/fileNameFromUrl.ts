/*
 * Finds a file name in an address: the path's last segment if it has an extension, otherwise the
 * first listed query parameter whose last segment has one.
 */
import { decodeAssetText } from '@/common/assetUrl';
import { extensionOf } from '@/common/mediaTypes';

/** The parameters in which download addresses name their file. */
const nameParameters = ['filename', 'file_name', 'fileName', 'name', 'file', 'key', 'path', 'attname'];

const lastSegment = (path: string): string => decodeAssetText(path).split(/[\\/]/).pop() ?? '';

function partsOf(address: string): { path: string; query: URLSearchParams } {
  if (URL.canParse(address)) {
    const { pathname, searchParams } = new URL(address);
    return { path: pathname, query: searchParams };
  }
  // Relative addresses can't be parsed as URLs, so they are cut by hand, the fragment first.
  const [path = '', query] = address.replace(/#.*$/s, '').split('?');
  return { path, query: new URLSearchParams(query) };
}

/** The name of a file, by its address. */
export function fileNameFromUrl(address: string): string {
  const { path, query } = partsOf(address);
  const own = lastSegment(path);
  if (extensionOf(own)) return own;
  const named = nameParameters.map(name => lastSegment(query.get(name) ?? '')).find(extensionOf);
  // Without an extension anywhere, the path's segment stands.
  return named ?? own;
}
