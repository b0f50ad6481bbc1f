/** What travels over the bridge's socket. The page calls, the host answers and pushes. */
export type PageMessage =
  | { call: number; channel: string; args: unknown[] }
  /** One way: nobody waits for an answer. */
  | { call?: undefined; channel: string; args: unknown[] };

export type HostMessage =
  | { answer: number; value?: unknown; error?: string }
  | { answer?: undefined; push: string; payload?: unknown };

/** The largest text or run of bytes that either side takes: whole videos travel to the media jobs. */
export const largestMessage = 300 * 1024 * 1024;

type Path = (string | number)[];

/** Where JSON has no word for a value: bytes, which follow in one frame or several, or `undefined` in a list. */
type Gap = [path: Path, kind: 'bytes' | 'undefined', length?: number];

/** JSON texts, each followed by the bytes that it names. */
export type Frame = string | Uint8Array<ArrayBuffer>;

function asBytes(value: object): Uint8Array<ArrayBuffer> | undefined {
  if (value instanceof ArrayBuffer) return new Uint8Array(value);
  if (!ArrayBuffer.isView(value)) return undefined;
  const { buffer, byteOffset, byteLength } = value;
  return new Uint8Array(buffer as ArrayBuffer, byteOffset, byteLength);
}

/** The value as JSON can write it. What holds no gap is not copied. */
function extractGaps(value: unknown, path: Path, gaps: Gap[], pieces: Frame[]): unknown {
  if (value === undefined && path.length > 0) {
    gaps.push([path, 'undefined']);
    return null;
  }
  if (value === null || typeof value !== 'object') return value;
  const bytes = asBytes(value);
  if (bytes) {
    gaps.push([path, 'bytes', bytes.length]);
    pieces.push(bytes);
    return null;
  }
  const isList = Array.isArray(value);
  let copy: Record<string | number, unknown> | undefined;
  for (const [key, item] of isList ? value.entries() : Object.entries(value)) {
    // JSON leaves such a field out, as it should.
    if (typeof item !== 'object' && (item !== undefined || !isList)) continue;
    const written = extractGaps(item, [...path, key], gaps, pieces);
    if (written === item) continue;
    copy ??= (isList ? [...value] : { ...value }) as Record<string | number, unknown>;
    copy[key] = written;
  }
  return copy ?? value;
}

/** The frames of a message, to be sent one right after the other. Every kind of byte array arrives as `Uint8Array`. */
export function encodeMessage(message: PageMessage | HostMessage): Frame[] {
  const gaps: Gap[] = [];
  const pieces: Frame[] = [];
  const written = extractGaps(message, [], gaps, pieces);
  return [JSON.stringify(gaps.length > 0 ? [written, gaps] : written), ...pieces];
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

/** Takes the frames of one socket as they come and hands on whole messages. Fails on what `encodeMessage` can't send. */
export function createMessageReader(
  receive: (message: unknown) => void,
): (frame: string | Uint8Array) => void {
  let message: unknown;
  let awaited: Gap[] = [];
  let gathered: Uint8Array | undefined;
  let filled = 0;

  /** All the bytes of a gap, once this is their last frame. */
  function gather(frame: Uint8Array, length: number): Uint8Array | undefined {
    if (!gathered && frame.length === length) return frame;
    if (!(length <= largestMessage)) throw new Error('malformed message');
    const bytes = gathered ?? new Uint8Array(length);
    bytes.set(frame, filled);
    filled += frame.length;
    gathered = filled < length ? bytes : undefined;
    if (gathered) return undefined;
    filled = 0;
    return bytes;
  }

  return frame => {
    if (typeof frame === 'string') {
      const parsed: unknown = JSON.parse(frame);
      if (!Array.isArray(parsed)) return receive(parsed);
      const [written, gaps] = parsed as [unknown, Gap[]];
      for (const [path, kind] of gaps) if (kind === 'undefined') fillGap(written, path, undefined);
      message = written;
      awaited = gaps.filter(([, kind]) => kind === 'bytes');
      gathered = undefined;
      filled = 0;
    } else {
      const [path, , length = frame.length] = awaited[0] ?? [];
      if (!path) throw new Error('unexpected bytes');
      const bytes = gather(frame, length);
      if (!bytes) return;
      awaited.shift();
      fillGap(message, path, bytes);
    }
    if (awaited.length === 0) receive(message);
  };
}
