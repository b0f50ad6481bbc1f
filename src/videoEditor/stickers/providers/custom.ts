/*
 * Offers the user's imported stickers from the store. Listing waits for the store to load, while
 * resolveUrl answers at once.
 */
import { containsQuery } from '@/common/texts';
import { findCustomSticker, useCustomStickersStore } from '../customStickersStore';
import { BLANK_STICKER_IMAGE, type StickerProvider } from '../records';
import { listing } from './listing';

const prepare = () => useCustomStickersStore.getState().load();

export const customProvider: StickerProvider = {
  id: 'custom',
  prepare,
  ...listing({
    async find(query) {
      await prepare();
      return useCustomStickersStore.getState().stickers.filter(({ name }) => containsQuery([name], query));
    },
    toItem: ({ id, name, dataUrl, width, height }) => ({
      id,
      provider: 'custom',
      name,
      previewUrl: dataUrl,
      metadata: { width, height },
    }),
  }),
  // Before `prepare` has finished, even an existing sticker resolves to the blank image, because
  // the store is still empty.
  resolveUrl: ({ stickerId }) => findCustomSticker(stickerId)?.dataUrl ?? BLANK_STICKER_IMAGE,
};
