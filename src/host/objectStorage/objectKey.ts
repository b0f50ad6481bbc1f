import { randomBytes } from 'node:crypto';
import { extensionForMimeType, extensionOf, mimeTypeForExtension } from '@/common/mediaTypes';

/** A new object's place below a prefix. Of the file's name only the extension is left: upstreams tell media by it. */
export function newObjectKey(prefix: string | undefined, filename: string, mimeType: string): string {
  const given = extensionOf(filename);
  const extension = mimeTypeForExtension(given) ? given : (extensionForMimeType(mimeType) ?? 'bin');
  const name = `${Date.now()}-${randomBytes(6).toString('hex')}.${extension}`;
  return prefix ? `${prefix}/${name}` : name;
}
