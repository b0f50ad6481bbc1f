import { decodeAssetText } from '@/common/assetUrl';
import { extensionOf, mediaKindForExtension } from '@/common/mediaTypes';

/** The last segment of an address's path; empty for media that are embedded. */
export function lastPathSegment(address: string): string {
  if (/^(data|blob):/.test(address)) return '';
  const isWeb = /^https?:\/\//.test(address) && URL.canParse(address);
  const path = decodeAssetText(isWeb ? new URL(address).pathname : address);
  return path.split(/[\\/]/).pop() ?? '';
}

/** The file's own name, unless that is a content hash, which tells the user nothing. */
export function readableFileName(address: string): string | undefined {
  const name = lastPathSegment(address);
  return name && !/^[0-9a-f]{64}(\.[a-z0-9]{1,5})?$/i.test(name) ? name : undefined;
}

/** A name that ends in a medium's extension keeps it. "v1.2" has none. */
export function withFileExtension(name: string, extension: string | undefined): string {
  const own = extensionOf(name.replace(/[?#]/g, '_'));
  if (!extension || own === extension || mediaKindForExtension(own)) return name;
  return `${name}.${extension}`;
}

/** A name as every system takes it for a file's. */
export function cleanFileName(name: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what it looks for
  const safe = name.replace(/[<>:"/\\|?*\x00-\x1f]/g, '_').replace(/^[\s.]+|[\s.]+$/g, '');
  return safe || '未命名';
}
