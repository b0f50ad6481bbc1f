import { toHex } from './contentHash';
import { extensionForMimeType, extensionOf, mimeTypeForExtension } from './mediaTypes';

const usualExtensions: Record<string, string> = { video: 'mp4', audio: 'mp3' };

function extensionOfType(mimeType: string): string {
  const [, kind = '', subtype] = /^(image|video|audio)\/([a-z0-9]*)/.exec(mimeType) ?? [];
  return extensionForMimeType(mimeType) ?? (subtype || usualExtensions[kind] || 'bin');
}

/** A new object's place below a prefix. Of the file's name only the extension is left: upstreams tell media by it. */
export function newObjectKey(prefix: string | undefined, filename: string, mimeType: string): string {
  const given = extensionOf(filename);
  const extension = mimeTypeForExtension(given) ? given : extensionOfType(mimeType);
  const name = `${Date.now()}-${toHex(crypto.getRandomValues(new Uint8Array(4)))}.${extension}`;
  return prefix ? `${prefix}/${name}` : name;
}
