/** What travels over the bridge's socket. The page calls, the host answers and pushes. */
export type PageMessage =
  | { call: number; channel: string; args: unknown[] }
  /** One way: nobody waits for an answer. */
  | { call?: undefined; channel: string; args: unknown[] };

export type HostMessage =
  | { answer: number; value?: unknown; error?: string }
  | { answer?: undefined; push: string; payload?: unknown };

/** The largest message that either side takes: whole videos travel to the media jobs. */
export const largestMessage = 300 * 1024 * 1024;

type Path = (string | number)[];

/** Where JSON has no word for a value: its place, and the length of its bytes, or null for `undefined` in a list. */
type Gap = [path: Path, length: number | null];

const lengthBytes = 4;

function asBytes(value: object): Uint8Array | undefined {
  if (value instanceof Uint8Array) return value;
  if (ArrayBuffer.isView(value)) return new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
  return value instanceof ArrayBuffer ? new Uint8Array(value) : undefined;
}

/** The value as JSON can write it. Parts without gaps are not copied. */
function extractGaps(value: unknown, path: Path, gaps: Gap[], pieces: Uint8Array[]): unknown {
  if (value === null || typeof value !== 'object') return value;
  const bytes = asBytes(value);
  if (bytes) {
    gaps.push([path, bytes.length]);
    pieces.push(bytes);
    return null;
  }
  if (Array.isArray(value)) {
    let copy: unknown[] | undefined;
    for (let index = 0; index < value.length; index++) {
      const item: unknown = value[index];
      if (item !== undefined && (item === null || typeof item !== 'object')) continue;
      if (item === undefined) gaps.push([[...path, index], null]);
      const written = item === undefined ? null : extractGaps(item, [...path, index], gaps, pieces);
      if (written === item) continue;
      copy ??= [...value];
      copy[index] = written;
    }
    return copy ?? value;
  }
  let copy: Record<string, unknown> | undefined;
  for (const [key, item] of Object.entries(value)) {
    if (item === null || typeof item !== 'object') continue;
    const written = extractGaps(item, [...path, key], gaps, pieces);
    if (written === item) continue;
    copy ??= { ...value };
    copy[key] = written;
  }
  return copy ?? value;
}

/**
 * A message as one frame: plain JSON, or, when it holds bytes, a binary frame of the JSON's length, the JSON and the
 * bytes one after the other. Every kind of byte array arrives as a `Uint8Array`.
 */
export function encodeMessage(message: PageMessage | HostMessage): string | Uint8Array<ArrayBuffer> {
  const gaps: Gap[] = [];
  const pieces: Uint8Array[] = [];
  const written = extractGaps(message, [], gaps, pieces);
  if (gaps.length === 0) return JSON.stringify(written);

  const head = new TextEncoder().encode(JSON.stringify([written, gaps]));
  const frame = new Uint8Array(pieces.reduce((sum, piece) => sum + piece.length, lengthBytes + head.length));
  new DataView(frame.buffer).setUint32(0, head.length);
  frame.set(head, lengthBytes);
  let offset = lengthBytes + head.length;
  for (const piece of pieces) {
    frame.set(piece, offset);
    offset += piece.length;
  }
  return frame;
}

function fillGap(root: unknown, path: Path, value: unknown) {
  let place = root as Record<string | number, unknown>;
  for (const key of path.slice(0, -1)) {
    // An inherited key would reach into the prototype that all objects share.
    if (!Object.hasOwn(place, key)) throw new Error('malformed message');
    place = place[key] as typeof place;
  }
  const last = path.at(-1);
  if (last === undefined || !Object.hasOwn(place, last)) throw new Error('malformed message');
  place[last] = value;
}

/**
 * Fails on a frame that `encodeMessage` can't have made. In a page each byte array has a buffer of its own; in the host
 * they are views into the frame, since `slice` of a Node buffer copies nothing.
 */
export function decodeMessage(frame: string | Uint8Array): unknown {
  if (typeof frame === 'string') return JSON.parse(frame);
  const headLength = new DataView(frame.buffer, frame.byteOffset, frame.byteLength).getUint32(0);
  let offset = lengthBytes + headLength;
  const head = new TextDecoder().decode(frame.subarray(lengthBytes, offset));
  const [message, gaps] = JSON.parse(head) as [unknown, Gap[]];
  for (const [path, length] of gaps) {
    if (length !== null && !(length >= 0 && offset + length <= frame.length)) {
      throw new Error('malformed message');
    }
    fillGap(message, path, length === null ? undefined : frame.slice(offset, offset + length));
    offset += length ?? 0;
  }
  return message;
}
