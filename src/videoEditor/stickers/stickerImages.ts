/*
 * Loads sticker pictures for rendering and measures them. Both ways prepare the sticker's provider
 * first, because its address may depend on data that has to be loaded. Loaded pictures are shared
 * through one map by sticker id, and a subscription to the custom stickers' store clears entries
 * whose sticker has gone.
 */
import { loadOnce } from '@/common/async';
import { loadImageElement } from '@/common/loadImageElement';
import { DEFAULT_STICKER_SIZE } from '../geometry/elementBounds';
import type { CanvasSize } from '../model/project';
import type { LoadedPicture } from '../render/imageSource';
import { useCustomStickersStore } from './customStickersStore';
import { BLANK_STICKER_IMAGE } from './records';
import { prepareStickerProvider, resolveStickerUrl } from './stickerRegistry';

export function normalizeStickerSize({ width, height }: Partial<CanvasSize>): CanvasSize {
  // A missing, zero, negative or non-finite side takes the default on its own: width 200 and
  // height 0 keep the 200.
  const usable = (side = 0) => (Number.isFinite(side) && side > 0 ? side : DEFAULT_STICKER_SIZE);
  return { width: usable(width), height: usable(height) };
}

/** Null when the address holds no picture. */
async function openPicture(url: string): Promise<LoadedPicture | null> {
  const source = await loadImageElement(url).catch(() => null);
  return source && { source, width: source.naturalWidth, height: source.naturalHeight };
}

/** Null when the address holds no picture. */
export async function measurePicture(url: string): Promise<CanvasSize | null> {
  const picture = await openPicture(url);
  return picture && normalizeStickerSize(picture);
}

export async function measureStickerSize(stickerId: string): Promise<CanvasSize> {
  await prepareStickerProvider(stickerId);
  // A sticker whose picture can't be opened still gets a size, the default one, instead of an
  // error.
  return (await measurePicture(resolveStickerUrl({ stickerId }))) ?? normalizeStickerSize({});
}

/**
 * Holds promises, not finished pictures, so calls made during a load can share it.
 */
const images = new Map<string, Promise<LoadedPicture>>();

// Stickers are compared as objects. Adding one keeps the old objects and their pictures; a sticker
// replaced by a new object under the same id loses its entry and is loaded afresh.
useCustomStickersStore.subscribe(({ stickers }, before) => {
  for (const sticker of before.stickers) if (!stickers.includes(sticker)) images.delete(sticker.id);
});

async function openSticker(stickerId: string): Promise<LoadedPicture> {
  await prepareStickerProvider(stickerId);
  const url = resolveStickerUrl({ stickerId, options: normalizeStickerSize({}) });
  // Callers already waiting still get the blank picture, but the entry goes, so the sticker can
  // appear once its data is there. This comes after the first await, when the load has already
  // been handed back to loadOnce.
  if (url === BLANK_STICKER_IMAGE) images.delete(stickerId);
  const picture = await openPicture(url);
  if (!picture) throw new Error(`贴纸加载失败：${stickerId}`);
  return picture;
}

/** Kept until the sticker is deleted. A failure and a blank aren't kept, so the next call tries again. */
export function loadStickerImage({ stickerId }: { stickerId: string }): Promise<LoadedPicture> {
  return loadOnce(images, stickerId, () => openSticker(stickerId));
}
