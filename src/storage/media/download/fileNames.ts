import { decodeAssetText } from '@/common/assetUrl';
import { portableFileName } from '@/common/fileName';
import { isWebAddress } from '@/common/webAddress';

/** The last segment of an address's path; empty for media that are embedded. */
export function lastPathSegment(address: string): string {
  if (/^(data|blob):/.test(address)) return '';
  const isWeb = isWebAddress(address) && URL.canParse(address);
  const path = decodeAssetText(isWeb ? new URL(address).pathname : address);
  return path.split(/[\\/]/).pop() ?? '';
}

/** The file's own name, unless it is a hash, the time of an import or a result's name, which tell the user nothing. */
export function readableFileName(address: string): string | undefined {
  const name = lastPathSegment(address);
  return name && !/^(?:[0-9a-f]{64}|\d{13}-[a-z0-9]+|\d{13}_.*?)(?:\.[a-z0-9]{1,5})?$/i.test(name)
    ? name
    : undefined;
}

/** A name that shows as a file's on every system: one that begins with a dot would be hidden. */
export const cleanFileName = (name: string): string =>
  portableFileName(name.replace(/^[\s.]+/, '')) || '未命名';
