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
 * name. That of another kind gives way, as "猫.png" for a film that was made of it; and that of another format of
 * picture, since programs refuse a JPEG that is called PNG.
 */
export function withFileExtension(name: string, extension: string | undefined): string {
  const own = extensionOf(name);
  if (!extension || own === extension) return name;
  const [given, kind] = [own, extension].map(mediaKindForExtension);
  if (!given) return `${name}.${extension}`;
  const isSame =
    kind === 'image' ? mimeTypeForExtension(own) === mimeTypeForExtension(extension) : given === kind;
  return isSame || kind === 'other' ? name : name.slice(0, -own.length) + extension;
}

/**
 * Another thing of the same name gets a number. It comes first: lists cut a long name at its end, and two takes of one
 * speech begin alike.
 */
export function nameApart(name: string, taken: ReadonlySet<string>): string {
  let apart = name;
  for (let number = 2; taken.has(apart); number++) apart = `(${number}) ${name}`;
  return apart;
}
