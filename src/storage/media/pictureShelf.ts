export interface ShelfOptions {
  /** The browser's cache. */
  name: string;
  mostKept: number;
}

interface KeptPicture {
  picture: string;
  version: string;
}

const shelfKey = (address: string) => `/small-pictures/${encodeURIComponent(address)}`;

/** Small pictures that can be made again, in a cache of the browser. The oldest give way. */
export function openShelf({ name, mostKept }: ShelfOptions) {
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
    count: async () => ((await (await opened)?.keys()) ?? []).length,
    /** Answers the bytes that it freed. */
    async clear(): Promise<number> {
      const [size, cache] = await Promise.all([measure(), opened]);
      for (const key of (await cache?.keys()) ?? []) await cache?.delete(key);
      return size;
    },
    async read(address: string): Promise<KeptPicture | undefined> {
      const kept = await (await opened)?.match(shelfKey(address)).catch(() => undefined);
      return kept && { picture: await kept.text(), version: kept.headers.get('ETag') ?? '' };
    },
    /** Keeps a small picture. One that can't be kept is made again at the next start. */
    async keep(address: string, { picture, version }: KeptPicture): Promise<void> {
      const cache = await opened;
      if (!cache) return;
      try {
        await cache.put(shelfKey(address), new Response(picture, { headers: { ETag: version } }));
        const oldest = (await cache.keys()).slice(0, -mostKept);
        await Promise.all(oldest.map(key => cache.delete(key)));
      } catch {}
    },
  };
}
