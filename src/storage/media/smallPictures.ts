import { isAssetReference } from '@/common/assetUrl';
import { createLimiter, createSingleFlight } from '@/common/async';
import { LruMap } from '@/common/lruMap';
import { platformHost } from '@/platform/platformHost';
import { readAddressBlob } from './assetBytes';
import { generateThumbnail } from './offThreadThumbnail';

/** The longest side in pixels: sharp on a card of a fine display. */
export const smallPictureSide = 720;

interface Shelf {
  /** The browser's cache. */
  name: string;
  mostKept: number;
  /** The others stand for themselves. */
  takes(address: string): boolean;
  /** Changes with the picture behind the address. */
  versionOf(address: string): Promise<string>;
}

const ofFiles: Shelf = {
  name: 'small-pictures',
  mostKept: 500,
  takes: isAssetReference,
  /** Another program may write the file anew. The browser edition's assets never change. */
  async versionOf(address) {
    if (!platformHost.capabilities.localFiles) return '';
    return (await fetch(address, { method: 'HEAD' })).headers.get('ETag') ?? '';
  },
};

/**
 * Small versions of stored pictures, for lists that show many at once: decoded, a 4K picture takes 33 MB of memory.
 * The browser keeps them from start to start.
 */
export function createSmallPictures(shrink = generateThumbnail, shelf = ofFiles) {
  const { takes, versionOf } = shelf;
  const { measure, clear, read, keep } = openShelf(shelf);
  const known = new LruMap<string, string>(200);
  const looking = createSingleFlight<string, string>();
  // Each may hold a whole file in memory.
  const limit = createLimiter(2);

  async function look(address: string) {
    const [kept, version] = await Promise.all([read(address), versionOf(address)]);
    return { version, picture: kept?.version === version ? kept.picture : undefined };
  }

  async function load(address: string): Promise<string> {
    const { version, picture: kept } = await look(address);
    if (kept) return kept;
    const picture = await limit(async () =>
      shrink(await readAddressBlob(address, 'image/png'), smallPictureSide),
    );
    await keep(address, { picture, version });
    return picture;
  }

  return {
    measure,
    clear,
    /** What `find` has already answered. */
    peek: (address: string) => (takes(address) ? known.get(address) : address),
    /** One that was made before, for whoever has a quicker way to make one. */
    findKept: async (address: string): Promise<string | null> =>
      takes(address) ? (known.get(address) ?? (await look(address)).picture ?? null) : null,
    /** A data URL, or the address itself when no small version can be made. */
    async find(address: string): Promise<string> {
      if (!takes(address)) return address;
      try {
        const picture = await looking.run(address, () => load(address));
        known.set(address, picture);
        return picture;
      } catch {
        return address;
      }
    },
  };
}

export const smallPictures = createSmallPictures();

/** For pictures that lie in the product's own storage and never change, such as portraits. They also show offline. */
export const smallWebPictures = createSmallPictures(generateThumbnail, {
  name: 'small-web-pictures',
  mostKept: 2000,
  takes: address => /^https?:/.test(address),
  versionOf: async () => '',
});

interface KeptPicture {
  picture: string;
  version: string;
}

const keyOf = (address: string) => `/small-pictures/${encodeURIComponent(address)}`;

function openShelf({ name, mostKept }: Shelf) {
  /** Opened with the page, before there is a list to show: the browser takes a quarter of a second. */
  const opened = Promise.resolve()
    .then(() => caches.open(name))
    .catch(() => undefined);

  async function measure(): Promise<number> {
    let bytes = 0;
    for (const kept of (await (await opened)?.matchAll()) ?? []) bytes += (await kept.blob()).size;
    return bytes;
  }

  return {
    measure,
    /** Answers the bytes that it freed. */
    async clear(): Promise<number> {
      const [size, cache] = await Promise.all([measure(), opened]);
      for (const key of (await cache?.keys()) ?? []) await cache?.delete(key);
      return size;
    },
    async read(address: string): Promise<KeptPicture | undefined> {
      const kept = await (await opened)?.match(keyOf(address)).catch(() => undefined);
      return kept && { picture: await kept.text(), version: kept.headers.get('ETag') ?? '' };
    },
    /** What can't be kept is made again at the next start. */
    async keep(address: string, { picture, version }: KeptPicture): Promise<void> {
      const cache = await opened;
      if (!cache) return;
      try {
        await cache.put(keyOf(address), new Response(picture, { headers: { ETag: version } }));
        const oldest = (await cache.keys()).slice(0, -mostKept);
        await Promise.all(oldest.map(key => cache.delete(key)));
      } catch {}
    },
  };
}
