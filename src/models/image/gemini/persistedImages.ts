import type { StoredGeminiImage } from '@/common/bridge/geminiImageApi';
import { LruMap } from '@/common/lruMap';

/** An image that the host has stored by itself, so that nobody has to download it again. */
export interface PersistedImage extends Pick<StoredGeminiImage, 'hash' | 'size' | 'mimeType' | 'thumbnail'> {
  localFilePath: string;
}

const images = new LruMap<string, PersistedImage>(64);

export function notePersistedImage(assetUrl: string, image: PersistedImage): void {
  images.set(assetUrl, image);
}

/** The record of an image address; forgets it. */
export function takePersistedImage(assetUrl: string): PersistedImage | undefined {
  const image = images.get(assetUrl);
  images.delete(assetUrl);
  return image;
}
