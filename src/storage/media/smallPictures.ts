import { isAssetReference } from '@/common/assetUrl';
import { createLimiter, createSingleFlight } from '@/common/async';
import { LruMap } from '@/common/lruMap';
import { isWebAddress } from '@/common/webAddress';
import { platformHost } from '@/platform/platformHost';
import { arrivingMedia } from './arrivingMedia';
import { readAddressBlob } from './assetBytes';
import { generateThumbnail } from './offThreadThumbnail';
import { openShelf, type ShelfOptions } from './pictureShelf';

/** The longest side in pixels: sharp on a card of a fine display. */
export const smallPictureSide = 720;

interface Shelf extends ShelfOptions {
  /** The others stand for themselves. */
  takes(address: string): boolean;
  /** Changes with the picture behind the address. */
  versionOf(address: string): Promise<string>;
}

const ofFiles: Shelf = {
  name: 'small-pictures',
  mostKept: 500,
  takes: isAssetReference,
  /** Another program may write a file anew: this tells its versions apart. The browser edition's assets never change. */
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
    clear() {
      known.clear();
      return clear();
    },
    /** The answer that `find` has given already. */
    peek: (address: string) => (takes(address) || arrivingMedia.has(address) ? known.get(address) : address),
    /** A small picture that was made before, for callers with a quicker way to make one. */
    findKept: async (address: string): Promise<string | null> =>
      takes(address) ? (known.get(address) ?? (await look(address)).picture ?? null) : null,
    /** A data URL, or the address itself when no small version can be made. */
    async find(address: string): Promise<string> {
      await arrivingMedia.firstTry(address);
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
  takes: isWebAddress,
  versionOf: async () => '',
});
