import { extensionOf, mediaKindForExtension, mimeTypeForExtension } from './mediaTypes';

const deviceNames = /^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/i;

/** The name as every system accepts it for a file or folder; empty when nothing of it is left. */
export function portableFileName(name: string): string {
  const safe = name
    // biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what it looks for
    .replace(/[<>:"/\\|?*\x00-\x1f]/g, '_')
    .replace(/\.{2,}/g, '.')
    .replace(/^\s+|[\s.]+$/g, '');
  return deviceNames.test(safe) ? `_${safe}` : safe;
}

/**
 * The name under which a user gets a file. Only a medium's extension counts as one: the "v2" of "海报.v2" belongs to the
 * name. That of another kind of picture gives way, since programs refuse a JPEG that is called PNG.
 */
export function withFileExtension(name: string, extension: string | undefined): string {
  const own = extensionOf(name);
  if (!extension || own === extension) return name;
  if (!mediaKindForExtension(own)) return `${name}.${extension}`;
  const isPicture = [own, extension].every(one => mediaKindForExtension(one) === 'image');
  return isPicture && mimeTypeForExtension(own) !== mimeTypeForExtension(extension)
    ? name.slice(0, -own.length) + extension
    : name;
}
