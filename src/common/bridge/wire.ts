/** What travels over the bridge's socket. The page calls, the host answers and pushes. */
export type PageMessage =
  | { call: number; channel: string; args: unknown[] }
  /** One way: nobody waits for an answer. */
  | { call?: undefined; channel: string; args: unknown[] };

export type HostMessage =
  | { answer: number; value?: unknown; error?: string }
  | { answer?: undefined; push: string; payload?: unknown };

/** The largest frame that either side takes: whole videos travel to the media jobs. */
export const largestMessage = 300 * 1024 * 1024;

type Path = (string | number)[];

/** Where JSON has no word for a value: bytes, which follow in a frame of their own, or `undefined` in a list. */
type Gap = [path: Path, kind: 'bytes' | 'undefined'];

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
    gaps.push([path, 'bytes']);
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
  let awaited: Path[] = [];
  return frame => {
    if (typeof frame === 'string') {
      const parsed: unknown = JSON.parse(frame);
      if (!Array.isArray(parsed)) return receive(parsed);
      const [written, gaps] = parsed as [unknown, Gap[]];
      for (const [path, kind] of gaps) if (kind === 'undefined') fillGap(written, path, undefined);
      message = written;
      awaited = gaps.filter(([, kind]) => kind === 'bytes').map(([path]) => path);
    } else {
      const path = awaited.shift();
      if (!path) throw new Error('unexpected bytes');
      fillGap(message, path, frame);
    }
    if (awaited.length === 0) receive(message);
  };
}
