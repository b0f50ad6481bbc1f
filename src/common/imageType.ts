import { startsAs } from './startsAs';

export interface ImageType {
  extension: string;
  mimeType: string;
}

const signatures: readonly [start: string, extension: string, mimeType: string][] = [
  ['\x89PNG\r\n\x1a\n', 'png', 'image/png'],
  ['\xff\xd8\xff', 'jpg', 'image/jpeg'],
  ['RIFF????WEBP', 'webp', 'image/webp'],
  ['GIF87a', 'gif', 'image/gif'],
  ['GIF89a', 'gif', 'image/gif'],
  ['BM', 'bmp', 'image/bmp'],
  ['????ftypavif', 'avif', 'image/avif'],
  ['????ftypavis', 'avif', 'image/avif'],
];

/** The type that the first bytes of a picture say; nothing for any other file. */
export function imageTypeOf(bytes: Uint8Array): ImageType | undefined {
  const [, extension, mimeType] = signatures.find(([start]) => startsAs(bytes, start)) ?? [];
  return extension && mimeType ? { extension, mimeType } : undefined;
}

/** A file's type. Of a picture its bytes count: names, and whoever serves it by its name, are often wrong. */
export const typeOfFile = async (file: Blob): Promise<string> =>
  imageTypeOf(new Uint8Array(await file.slice(0, 16).arrayBuffer()))?.mimeType ?? file.type;

/** The type that a picture's bytes say, whatever its address claims. Fails with a text for the user. */
export function sniffImageType(source: string, bytes: Uint8Array): ImageType {
  const declared = /^\s*data:([^;,]*)/i.exec(source)?.[1]?.trim().toLowerCase();
  if (declared !== undefined && !declared.startsWith('image/'))
    throw new Error('data URL 不是受支持的图片类型');
  const found = imageTypeOf(bytes);
  if (!found) throw new Error('来源不是受支持的图片格式');
  return found;
}
