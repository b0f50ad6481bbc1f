import { blank, findFilmMetadata } from './films';
import { barePicture } from './pictures';

/** A medium as others may have it. The given bytes may be changed. */
export async function withoutMetadata(bytes: Uint8Array<ArrayBuffer>): Promise<Uint8Array<ArrayBuffer>> {
  const bare = barePicture(bytes);
  if (bare !== bytes) return bare;
  blank(bytes, 0, await findFilmMetadata((at, length) => bytes.subarray(at, at + length), bytes.length));
  return bytes;
}
