import { decodeAssetText } from '@/common/assetUrl';
import { assetRoadPath } from '@/common/bridge/roads';
import { hostFileKind, isMediaFolder } from '@/common/mediaFolders';

/** Texts that the user has written may look like an address. */
const writtenFields = /(prompt|text|title|name|label|content|message)$/i;
const mediaFields = /(image|video|audio|cover|thumbnail|page|url|source|path|clip|background)s?$/i;
const barePath = /^\s*([a-z]:)?[\\/](?!assets\/)/i;

const partsOf = (path: string) => path.split(/[\\/]+/).filter(Boolean);

/** Whether the path is one that a studio has given to a file, be it under this storage root, an earlier one or elsewhere. */
function isStored(path: readonly string[], storageRoot: string): boolean {
  const root = partsOf(storageRoot);
  const [folder, name = ''] = path.slice(-2);
  return (
    !path.includes('..') &&
    ((root.length > 0 && root.every((part, place) => part === path[place])) ||
      (isMediaFolder(folder) && hostFileKind(name) === 'media') ||
      (folder === 'cache' && /^[a-f0-9]{32,}\.\w+$/.test(name)))
  );
}

/** The studio serves local files to its pages on their own origin. Such an address is the same as the `asset:` one. */
function asWritten(address: string): string {
  const page = globalThis.location?.origin;
  // Embedded media are long, and hold none.
  const url = page && address.includes('~') && URL.canParse(address, page) ? new URL(address, page) : null;
  const isServed = url?.origin === page && `${url?.pathname}${url?.search}`.startsWith(assetRoadPath);
  return url && isServed ? `asset://${url.search.slice(1)}` : address;
}

/**
 * An address out of a foreign file, as this machine may take it. It can name what the studio has stored itself; of any
 * other local file only the name is left, which the storage root doesn't have: the canvas shows it as missing.
 */
export function ownAddress(given: string, field: string, storageRoot: string): string {
  if (writtenFields.test(field)) return given;
  const text = asWritten(given);
  const [, isAddress, place = ''] = /^\s*(asset:|file:)?(.*)$/is.exec(text) ?? [];
  if (!isAddress && !(mediaFields.test(field) && barePath.test(text))) return text;
  const path = partsOf(decodeAssetText(place));
  // A hash, or a name in the storage root.
  const isBareName = isAddress && path.length === 1 && !place.startsWith('///');
  if (isBareName || isStored(path, storageRoot)) return text;
  return /path$/i.test(field) ? '' : `asset://${encodeURIComponent(path.at(-1)?.replaceAll(':', '') ?? '')}`;
}
