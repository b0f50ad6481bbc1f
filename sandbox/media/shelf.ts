import { LruMap } from '@/common/lruMap';
import { mimeTypeForExtension } from '@/common/mediaTypes';
import { fingerprint, type Router, type SandboxReply, type SandboxRequest } from '../router';

/** Bytes with ranges, as players ask for them. */
export function serveBytes(request: SandboxRequest, bytes: Uint8Array, type: string): SandboxReply {
  const headers = { 'content-type': type, 'accept-ranges': 'bytes' };
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(request.headers.range ?? '') ?? [];
  if (!first && !last)
    return { headers: { ...headers, 'content-length': String(bytes.length) }, body: bytes };
  const start = first ? Number(first) : bytes.length - Number(last);
  const end = first && last ? Math.min(Number(last), bytes.length - 1) : bytes.length - 1;
  const range = `bytes ${start}-${end}/${bytes.length}`;
  return {
    status: 206,
    headers: { ...headers, 'content-range': range, 'content-length': String(end - start + 1) },
    body: bytes.subarray(start, end + 1),
  };
}

/** Where finished media stand. Each is made when it is first asked for, and kept while it is in use. */
export function createMediaShelf(router: Router) {
  const makers = new Map<string, () => Promise<Uint8Array>>();
  const made = new LruMap<string, Promise<Uint8Array>>(200);

  function bytesOf(name: string): Promise<Uint8Array> | undefined {
    const known = made.get(name);
    if (known) return known;
    const making = makers.get(name)?.();
    if (making) made.set(name, making);
    return making;
  }

  router.on('GET /media/:name', async request => {
    const name = request.params.name ?? '';
    const bytes = await bytesOf(name);
    if (!bytes) return { status: 404 };
    return serveBytes(request, bytes, mimeTypeForExtension(name.split('.').pop() ?? '') ?? '');
  });

  return {
    /** The address of a medium. The same wish has the same address. */
    add<Wish>(
      origin: string,
      extension: string,
      wish: Wish,
      make: (wish: Wish) => Promise<Uint8Array>,
    ): string {
      const name = `${fingerprint(extension, wish)}.${extension}`;
      makers.set(name, () => make(wish));
      return `${origin}/media/${name}`;
    },
    has: (name: string) => makers.has(name),
  };
}

export type MediaShelf = ReturnType<typeof createMediaShelf>;
