import { startsAs } from '../startsAs';

/**
 * What a camera or program has written into a picture: where and when it was taken, by whose device, for what prompt. All
 * but how the picture is to be seen goes.
 */

const ascii = (bytes: Uint8Array, from: number, length: number) =>
  String.fromCharCode(...bytes.subarray(from, from + length));

const viewOf = ({ buffer, byteOffset, byteLength }: Uint8Array) =>
  new DataView(buffer, byteOffset, byteLength);

export interface BarePicture {
  bytes: Uint8Array<ArrayBuffer>;
  /** Whoever shows the picture has to turn it first. */
  isTurned: boolean;
}

function join(parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const joined = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0));
  let at = 0;
  for (const part of parts) {
    joined.set(part, at);
    at += part.length;
  }
  return joined;
}

const orientationTag = 0x0112;

/** How a camera was held, from the fields that follow "Exif". 1 when they don't say. */
function orientationOf(fields: Uint8Array): number {
  const view = viewOf(fields);
  const isLittle = ascii(fields, 0, 2) === 'II';
  try {
    const list = view.getUint32(4, isLittle);
    for (let entry = 0; entry < view.getUint16(list, isLittle); entry++) {
      const at = list + 2 + entry * 12;
      if (view.getUint16(at, isLittle) === orientationTag) return view.getUint16(at + 8, isLittle);
    }
  } catch {}
  return 1;
}

/** Fields that say nothing but the orientation; nothing for a picture that is upright as it is. */
function orientationFields(given: Uint8Array): number[] | undefined {
  const hasName = ascii(given, 0, 4) === 'Exif';
  const orientation = orientationOf(hasName ? given.subarray(6) : given);
  if (orientation <= 1 || orientation > 8) return undefined;
  return [
    ...[0x4d, 0x4d, 0, 42, 0, 0, 0, 8, 0, 1],
    ...[0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, orientation, 0, 0, 0, 0, 0, 0],
  ];
}

const exifName = [0x45, 0x78, 0x69, 0x66];

/** Where the compressed picture behind a scan's header ends: at a marker that isn't part of it. */
function endOfScan(bytes: Uint8Array, from: number): number {
  for (let at = bytes.indexOf(0xff, from); at >= 0; at = bytes.indexOf(0xff, at + 1)) {
    const next = bytes[at + 1] ?? 0;
    if (next !== 0 && next !== 0xff && (next < 0xd0 || next > 0xd7)) return at;
  }
  return bytes.length;
}

function bareJpeg(bytes: Uint8Array): BarePicture {
  const view = viewOf(bytes);
  let isTurned = false;
  const parts = [bytes.subarray(0, 2)];
  let at = 2;
  while (at + 4 <= bytes.length) {
    const marker = bytes[at + 1] as number;
    if (bytes[at] !== 0xff || marker === 0xff) {
      at++;
      continue;
    }
    // Behind the end some cameras put further pictures, or a film.
    if (marker === 0xd9) break;
    const end = at + 2 + view.getUint16(at + 2);
    const isPrivate = (marker > 0xe0 && marker <= 0xef) || marker === 0xfe;
    const isColour = marker === 0xee || (marker === 0xe2 && ascii(bytes, at + 4, 11) === 'ICC_PROFILE');
    if (marker === 0xe1 && ascii(bytes, at + 4, 4) === 'Exif') {
      const fields = orientationFields(bytes.subarray(at + 4, end));
      if (fields) parts.push(Uint8Array.from([0xff, 0xe1, 0, 34, ...exifName, 0, 0, ...fields]));
      isTurned ||= fields !== undefined;
    }
    const next = marker === 0xda ? endOfScan(bytes, end) : end;
    if (!isPrivate || isColour) parts.push(bytes.subarray(at, next));
    at = next;
  }
  return { bytes: join([...parts, Uint8Array.of(0xff, 0xd9)]), isTurned };
}

/** Lower-case chunks are extras. These say how the picture looks. */
const shownChunks = 'tRNS gAMA cHRM sRGB iCCP sBIT cICP mDCV cLLI bKGD pHYs acTL fcTL fdAT'.split(' ');

/** The check sum that ends each chunk of a PNG. */
function crc32(bytes: readonly number[]): number {
  let sum = -1;
  for (const byte of bytes) {
    sum ^= byte;
    for (let bit = 0; bit < 8; bit++) sum = (sum >>> 1) ^ (sum & 1 && 0xedb88320);
  }
  return ~sum;
}

function pngChunk(name: string, content: readonly number[]): Uint8Array {
  const named = [...name].map(letter => letter.charCodeAt(0)).concat(content);
  const chunk = Uint8Array.from([0, 0, 0, content.length, ...named, 0, 0, 0, 0]);
  viewOf(chunk).setInt32(named.length + 4, crc32(named));
  return chunk;
}

function barePng(bytes: Uint8Array): BarePicture {
  const view = viewOf(bytes);
  let isTurned = false;
  const parts = [bytes.subarray(0, 8)];
  for (let at = 8; at + 12 <= bytes.length; ) {
    const type = ascii(bytes, at + 4, 4);
    const end = at + 12 + view.getUint32(at);
    if (/^[A-Z]/.test(type) || shownChunks.includes(type)) parts.push(bytes.subarray(at, end));
    const fields = type === 'eXIf' && orientationFields(bytes.subarray(at + 8, end - 4));
    if (fields) {
      parts.push(pngChunk(type, fields));
      isTurned = true;
    }
    if (type === 'IEND') break;
    at = end;
  }
  return { bytes: join(parts), isTurned };
}

const [exifFlag, xmpFlag] = [0x08, 0x04];

function bareWebp(bytes: Uint8Array): BarePicture {
  const view = viewOf(bytes);
  let isTurned = false;
  const parts = [bytes.slice(0, 12)];
  const length = Math.min(bytes.length, view.getUint32(4, true) + 8);
  for (let at = 12; at + 8 <= length; ) {
    const type = ascii(bytes, at, 4);
    const size = view.getUint32(at + 4, true);
    const end = at + 8 + size + (size % 2);
    const chunk = bytes.slice(at, end);
    // The flags of the chunks that go.
    if (type === 'VP8X') chunk[8] = (chunk[8] ?? 0) & ~(exifFlag | xmpFlag);
    if (type !== 'EXIF' && type !== 'XMP ') parts.push(chunk);
    const fields = type === 'EXIF' && orientationFields(chunk.subarray(8));
    if (fields) {
      parts.push(
        Uint8Array.from([...exifName.map(letter => letter & ~0x20), fields.length, 0, 0, 0, ...fields]),
      );
      if (parts[1]) parts[1][8] = (parts[1][8] ?? 0) | exifFlag;
      isTurned = true;
    }
    at = end;
  }
  const bare = join(parts);
  viewOf(bare).setUint32(4, bare.length - 8, true);
  return { bytes: bare, isTurned };
}

const readers: readonly [start: string, read: (bytes: Uint8Array) => BarePicture][] = [
  ['\xff\xd8', bareJpeg],
  ['\x89PNG', barePng],
  ['RIFF????WEBP', bareWebp],
];

/** The picture without what tells of its user. Other bytes come back as they are. */
export const readBarePicture = (bytes: Uint8Array<ArrayBuffer>): BarePicture =>
  readers.find(([start]) => startsAs(bytes, start))?.[1](bytes) ?? { bytes, isTurned: false };

export const barePicture = (bytes: Uint8Array<ArrayBuffer>) => readBarePicture(bytes).bytes;
