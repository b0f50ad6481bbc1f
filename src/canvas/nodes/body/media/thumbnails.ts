import { isAssetReference } from '@/common/assetUrl';
import { createLimiter } from '@/common/async';
import { LruMap } from '@/common/lruMap';
import { isWebAddress } from '@/common/webAddress';
import { platformHost } from '@/platform/platformHost';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { CutOffImageError } from '@/storage/media/cutOffImage';
import { mediaUrlKey, resolveAssetUrl, toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { generateThumbnail } from '@/storage/media/offThreadThumbnail';
import { mediaSyncStateOf } from '@/storage/media/sync/syncState';
import { extractFrameFromVideo } from '@/storage/media/videoFrame';
import { thumbnailManager } from '@/storage/services';

/** The longest side of the pictures that nodes show. */
export const nodeThumbnailSide = 800;

type Picture = string | undefined;

/**
 * Makes small pictures, a few at a time and each once. A pan across a large canvas asks for hundreds: a job whose
 * askers have all left before its turn is dropped.
 */
export function createPictureJobs(atOnce: number) {
  /** Null for a source of which none can be made. */
  const made = new LruMap<string, string | null>(120);
  const jobs = new Map<string, { picture: Promise<Picture>; askers: AbortSignal[] }>();
  const inTurn = createLimiter(atOnce);

  async function run(key: string, make: () => Promise<Picture>): Promise<Picture> {
    try {
      if (jobs.get(key)?.askers.every(({ aborted }) => aborted)) return undefined;
      const picture = await make().catch(error => {
        if (error instanceof CutOffImageError) throw error;
        return undefined;
      });
      made.set(key, picture ?? null);
      return picture;
    } finally {
      jobs.delete(key);
    }
  }

  return {
    peek: (source: string): Picture => made.get(mediaUrlKey(source)) ?? undefined,
    forget: (source: string) => void made.delete(mediaUrlKey(source)),
    async find(source: string, signal: AbortSignal, make: () => Promise<Picture>): Promise<Picture> {
      const key = mediaUrlKey(source);
      if (made.has(key)) return made.get(key) ?? undefined;
      const job = jobs.get(key) ?? { picture: inTurn(() => run(key, make)), askers: [] };
      jobs.set(key, job);
      job.askers.push(signal);
      return job.picture;
    },
  };
}

const thumbnails = createPictureJobs(2);
const posters = createPictureJobs(2);

export const peekImageThumbnail = (image: string) => thumbnails.peek(toDisplayMediaUrl(image));

/** Forgets a file's thumbnail and poster, when the file may have changed or come back. */
export function forgetSmallPictures(address: string): void {
  thumbnails.forget(toDisplayMediaUrl(address));
  posters.forget(toDisplayMediaUrl(address));
}

/**
 * Turns a stored address into one that elements can load. In the browser edition it may still be a sync placeholder.
 */
export async function resolveReference(address: string): Promise<string> {
  const url = toDisplayMediaUrl(address);
  return (await resolveAssetUrl(url).catch(() => null)) ?? url;
}

/** The thumbnail in the asset's record, under the first of the keys that has one. */
async function storedThumbnail(...keys: (string | undefined)[]): Promise<Picture> {
  for (const key of keys) {
    const stored = key && (await thumbnailManager.getThumbnail(key).catch(() => null));
    if (stored) return stored;
  }
  return undefined;
}

/**
 * Finds or makes a picture's thumbnail. Where none can be had, the picture itself is shown. Fails for a cut-off file.
 */
export async function resolveImageThumbnail(image: string, signal: AbortSignal, assetId?: string) {
  const url = toDisplayMediaUrl(image);
  const known = thumbnails.peek(url) ?? (isAssetReference(url) && (await storedThumbnail(assetId, url)));
  if (known) return known;
  const resolved = await resolveReference(url);
  if (mediaSyncStateOf(resolved)) return undefined;
  return thumbnails.find(url, signal, async () =>
    generateThumbnail(await readAddressBlob(resolved, 'image/png'), nodeThumbnailSide),
  );
}

/** The host also reads films that the page can't decode. */
async function frameFromHost(source: string | undefined): Promise<Picture> {
  if (!source || platformHost.kind !== 'desktop') return undefined;
  const answer = await platformHost.process.extractVideoThumbnail(source).catch(() => undefined);
  return answer?.thumbnail;
}

interface PosterSource {
  video: string;
  /** The address that plays. */
  playable: string;
  assetId?: string;
  localFilePath?: string;
}

export async function resolveVideoPoster(source: PosterSource, signal: AbortSignal): Promise<Picture> {
  const { playable, assetId, localFilePath } = source;
  const url = toDisplayMediaUrl(source.video);
  const known =
    posters.peek(url) ?? (await storedThumbnail(assetId, isAssetReference(url) ? url : undefined));
  if (known || mediaSyncStateOf(playable)) return known;
  return posters.find(url, signal, async () => {
    const forHost = localFilePath?.trim() || (isWebAddress(playable) ? playable : undefined);
    const poster =
      (await frameFromHost(forHost)) ?? (await extractFrameFromVideo(playable, 0.1, 8000, nodeThumbnailSide));
    if (assetId) thumbnailManager.saveThumbnail(assetId, poster).catch(() => {});
    return poster;
  });
}
