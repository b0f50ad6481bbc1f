import { create } from 'zustand';
import { blobToDataUrl } from '@/common/blobToDataUrl';
import { localUrlToBlob } from '@/common/localUrl';
import { toBitmap } from '@/common/vectorPictures/toBitmap';
import { editorLog } from '../log';
import { editorStorage } from '../storage/editorStorage';
import type { CustomSticker } from '../storage/records';
import { BLANK_STICKER_IMAGE } from './records';

interface CustomStickersState {
  ready: boolean;
  stickers: CustomSticker[];
  /** Reads the storage once in the page's life. Never fails. */
  load(): Promise<void>;
  add(input: { sticker: CustomSticker }): Promise<void>;
  remove(input: { stickerId: string }): Promise<void>;
}

let loading: Promise<void> | undefined;

/** Stickers may have come with somebody else's cut. A vector picture that can't become a bitmap stays an empty sticker. */
async function asBitmap(sticker: CustomSticker): Promise<CustomSticker> {
  if (!/^\s*data:image\/svg/i.test(sticker.dataUrl)) return sticker;
  const drawn = await localUrlToBlob(sticker.dataUrl)
    .then(toBitmap)
    .then(blobToDataUrl)
    .catch(() => BLANK_STICKER_IMAGE);
  return { ...sticker, dataUrl: drawn };
}

/** A search fails for all of them at one without a name. */
const isWhole = ({ name, dataUrl }: CustomSticker) => [name, dataUrl].every(text => typeof text === 'string');

async function loadDrawable(): Promise<CustomSticker[]> {
  const { stickers } = await editorStorage.loadCustomStickers();
  return Promise.all(stickers.filter(isWhole).map(asBitmap));
}

/** The pictures that the user imported as stickers, for all projects. */
export const useCustomStickersStore = create<CustomStickersState>((set, get) => ({
  ready: false,
  stickers: [],
  load() {
    loading ??= loadDrawable().then(
      stickers => set({ ready: true, stickers }),
      error => {
        editorLog.error('加载自定义贴纸失败', error);
        set({ ready: true });
      },
    );
    return loading;
  },
  async add({ sticker }) {
    await get().load();
    await editorStorage.addCustomSticker({ sticker });
    set(({ stickers }) => ({ stickers: [sticker, ...stickers] }));
  },
  async remove({ stickerId }) {
    await editorStorage.removeCustomSticker({ stickerId });
    set(({ stickers }) => ({ stickers: stickers.filter(({ id }) => id !== stickerId) }));
  },
}));

export function findCustomSticker(stickerId: string): CustomSticker | null {
  return useCustomStickersStore.getState().stickers.find(({ id }) => id === stickerId) ?? null;
}
