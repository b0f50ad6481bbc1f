import { createHash } from 'node:crypto';
import { isRecord } from '@/common/isRecord';
import { LruMap } from '@/common/lruMap';
import { extensionOf, mimeTypeForExtension } from '@/common/mediaTypes';
import type { ObjectStore } from '../cloud/objects';
import type { Journal } from '../journal';
import {
  fingerprint,
  type RouteHandler,
  type Router,
  type SandboxReply,
  type SandboxRequest,
} from '../router';
import { type MakerName, makers, type WishOf } from './makers';
import type { ReadSent } from './sent';

/** A part of a file, as players and interrupted downloads ask for it; `read` gives the bytes before `end`. */
export function serveRange(
  request: SandboxRequest,
  size: number,
  type: string,
  read: (start: number, end: number) => SandboxReply['body'],
): SandboxReply {
  const headers = { 'content-type': type, 'accept-ranges': 'bytes' };
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(request.headers.range ?? '') ?? [];
  if (!first && !last)
    return { headers: { ...headers, 'content-length': String(size) }, body: read(0, size) };
  const start = first ? Number(first) : Math.max(0, size - Number(last));
  const end = first && last ? Math.min(Number(last) + 1, size) : size;
  if (start >= end) return { status: 416, headers: { 'content-range': `bytes */${size}` } };
  return {
    status: 206,
    headers: {
      ...headers,
      'content-range': `bytes ${start}-${end - 1}/${size}`,
      'content-length': String(end - start),
    },
    body: read(start, end),
  };
}

export const serveBytes = (request: SandboxRequest, bytes: Uint8Array, type: string): SandboxReply =>
  serveRange(request, bytes.length, type, (start, end) => bytes.subarray(start, end));

/** Media that callers sent in a request's body. */
const sentFolder = 'practice-sent';

interface ShelfEntry {
  name: string;
  maker: MakerName;
  wish: unknown;
}

interface ShelfServices {
  router: Router;
  objects: ObjectStore;
  /** The list of media, which outlasts a restart. */
  journal: Journal<ShelfEntry>;
  /** Pictures and films are made no larger. */
  longestSide?: number;
}

/** The wish for a smaller one, where it names a size. */
function smaller(wish: unknown, longestSide: number): unknown {
  if (!isRecord(wish)) return wish;
  const { width, height } = wish;
  if (typeof width !== 'number' || typeof height !== 'number') return wish;
  const scale = Math.min(1, longestSide / Math.max(width, height));
  // Films have even sides only.
  const even = (side: number) => (scale < 1 ? 2 * Math.round((side * scale) / 2) : side);
  return { ...wish, width: even(width), height: even(height) };
}

/** The shelf of finished media. Each is made when it is first asked for, and kept while it is in use. */
export function createMediaShelf({ router, objects, journal, longestSide = Infinity }: ShelfServices) {
  const entries = new Map(journal.earlier.map(entry => [entry.name, entry]));
  const made = new LruMap<string, Promise<Uint8Array>>(200);

  function bytesOf(name: string): Promise<Uint8Array> | undefined {
    const known = made.get(name);
    const entry = entries.get(name);
    if (known || !entry) return known;
    const make = makers[entry.maker] as (wish: unknown, read: ReadSent) => Promise<Uint8Array>;
    const making = make(smaller(entry.wish, longestSide), read);
    made.set(name, making);
    // A medium that couldn't be made, for want of memory or disk, is tried anew.
    making.catch(() => made.delete(name));
    return making;
  }

  const read: ReadSent = async place => {
    const [, folder, name = ''] = /^\/(media|storage)\/(.+)$/.exec(place ?? '') ?? [];
    return folder === 'media' ? bytesOf(name) : objects.get(decodeURIComponent(name))?.bytes;
  };

  const serve: RouteHandler = async request => {
    const name = request.params.name ?? '';
    const bytes = await bytesOf(name);
    if (!bytes) return { status: 404 };
    return serveBytes(request, bytes, mimeTypeForExtension(extensionOf(name)) ?? 'application/octet-stream');
  };
  router.on('GET /media/:name', serve);
  // This address also has a name that people can read.
  router.on('GET /media/:name/:label', serve);

  /** The media that the gateway has registered: the place of each, by the gateway's name for it. */
  const registered = new Map<string, string>();

  /**
   * The place of a medium that came with a request, for a maker to read: an address of these services, a registered
   * name, a data URL, or bytes. Nothing for a medium that lies elsewhere.
   */
  function keepSent(sent: string | { bytes: Uint8Array; type: string } | undefined): string | undefined {
    if (!sent) return undefined;
    if (typeof sent !== 'string') return keepBytes(sent.bytes, sent.type);
    const [, type = '', data] = /^data:([\w/+.-]+);base64,(.*)$/s.exec(sent) ?? [];
    if (data !== undefined) return keepBytes(Buffer.from(data, 'base64'), type);
    const [, place] = /^https?:\/\/[^/]+(\/media\/[^/?#]+|\/storage\/[^?#]+)/.exec(sent) ?? [];
    return place ?? registered.get(sent);
  }

  function keepBytes(bytes: Uint8Array, type: string): string {
    const name = `${sentFolder}/${createHash('sha256').update(bytes).digest('hex')}`;
    if (!objects.has(name)) objects.set(name, { bytes, type });
    return `/storage/${name}`;
  }

  return {
    /** The address of a medium. The same wish has the same address. `label` is a name that people can read. */
    add<Name extends MakerName>(
      origin: string,
      extension: string,
      maker: Name,
      wish: WishOf<Name>,
      label?: string,
    ): string {
      const name = `${fingerprint(extension, maker, wish)}.${extension}`;
      if (!entries.has(name)) {
        const entry = { name, maker, wish };
        entries.set(name, entry);
        journal.add(entry);
      }
      return `${origin}/media/${name}${label ? `/${encodeURIComponent(label)}.${extension}` : ''}`;
    },
    has: (name: string) => entries.has(name),
    /** All wishes that went to a maker, the newest first. */
    wishesOf: <Name extends MakerName>(maker: Name) =>
      [...entries.values()]
        .filter(entry => entry.maker === maker)
        .map(({ wish }) => wish as WishOf<Name>)
        .reverse(),
    keepSent,
    register(name: string, url: string) {
      const place = keepSent(url);
      if (place) registered.set(name, place);
      return name;
    },
    read,
  };
}

export type MediaShelf = ReturnType<typeof createMediaShelf>;
