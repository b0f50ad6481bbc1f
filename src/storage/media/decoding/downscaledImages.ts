/*
 * Makes smaller copies of large local pictures and shares them through a cache keyed by longest
 * edge and address. A caller acquires an entry, awaits its image and releases it when done; the
 * holder count decides which entries may be dropped. Pictures that need no copy, and those whose
 * copy failed, resolve to a display address of the full picture, so a failed copy alone doesn't
 * reject.
 */
import { createLog } from '@/common/log';
import { isWebAddress } from '@/common/webAddress';
import { mediaUrlKey, resolveAssetDisplayUrl, toDisplayMediaUrl } from '../displayUrl';
import { readImageBlobSize } from '../naturalSize';
import { fitOutputSize } from '../output/imagePlan';
import { renderImagePlan } from '../output/renderImagePlan';
import { readPicture } from '../readPicture';

const log = createLog('useDownscaledImage');

export interface DownscaledImage {
  url: string;
  /** The width of the full-size picture; 0 when it wasn't measured. */
  sourceWidth: number;
  sourceHeight: number;
}

/** Without `copy` the picture is shown as it is. */
type Downscaling = Omit<DownscaledImage, 'url'> & { copy?: Blob };

interface Entry {
  image: Promise<DownscaledImage>;
  objectUrl?: string;
  holders: number;
}

const unmeasured = { sourceWidth: 0, sourceHeight: 0 };
const mostUnheld = 6;

const fullImageDisplayUrl = (src: string) => resolveAssetDisplayUrl(toDisplayMediaUrl(src));

async function downscale(src: string, maxEdge: number): Promise<Downscaling> {
  // Web pictures are neither fetched nor measured here; they are shown at full size.
  if (isWebAddress(src)) return unmeasured;
  const blob = await readPicture(src);
  const source = await readImageBlobSize(blob);
  const measured = { sourceWidth: source.width, sourceHeight: source.height };
  const { width, height, scale } = fitOutputSize(source.width, source.height, maxEdge);
  if (scale === 1) return measured;
  // Any type but JPEG becomes PNG, which keeps transparency.
  const type = blob.type === 'image/jpeg' ? 'image/jpeg' : 'image/png';
  // Both sides are filled to their last pixel, or an edge comes out half transparent.
  const matrix = { a: width / source.width, d: height / source.height };
  const plan = () => ({ width, height, matrix, type, quality: 0.9 });
  return { ...measured, copy: await renderImagePlan(blob, { plan }) };
}

/** Smaller copies of large local pictures, shared by the views that show the same one at the same size. */
export function createDownscaledImageCache(makeCopy = downscale) {
  /** In the order of their last use. */
  const entries = new Map<string, Entry>();

  function createEntry(key: string, src: string, maxEdge: number): Entry {
    const entry: Entry = {
      holders: 0,
      image: makeCopy(src, maxEdge).then(
        async ({ copy, ...size }) => {
          // An entry trimmed while its copy was being made gets no object URL, since nothing would
          // revoke it later.
          if (!copy || entries.get(key) !== entry) return { ...size, url: await fullImageDisplayUrl(src) };
          entry.objectUrl = URL.createObjectURL(copy);
          return { ...size, url: entry.objectUrl };
        },
        async error => {
          log.warn('缩小副本生成失败，回落原图:', error);
          // After a trim the key may already belong to a newer entry, which must stay.
          if (entries.get(key) === entry) entries.delete(key);
          return { ...unmeasured, url: await fullImageDisplayUrl(src) };
        },
      ),
    };
    return entry;
  }

  function trim() {
    const unheld = [...entries].filter(([, entry]) => entry.holders === 0);
    // The map runs from the longest unused to the latest, so with eight unheld entries the first
    // two go.
    for (const [key, { objectUrl }] of unheld.slice(0, -mostUnheld)) {
      entries.delete(key);
      if (objectUrl) URL.revokeObjectURL(objectUrl);
    }
  }

  return function acquire(src: string, maxEdge: number) {
    const key = `${maxEdge}|${mediaUrlKey(src)}`;
    const entry = entries.get(key) ?? createEntry(key, src, maxEdge);
    // Setting an existing key would keep its old place; deleting it first moves the entry to the
    // end.
    entries.delete(key);
    entries.set(key, entry);
    entry.holders += 1;
    return {
      image: entry.image,
      // Must be called once per acquire, since the count is shared by all holders of the entry.
      release() {
        entry.holders -= 1;
        trim();
      },
    };
  };
}

export const acquireDownscaledImage = createDownscaledImageCache();
