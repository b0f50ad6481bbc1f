import { createSeams } from '@/common/seams';
import type { LoadedPicture } from './imageSource';

export interface RenderNeighbours {
  loadStickerImage(sticker: { stickerId: string }): Promise<LoadedPicture>;
}

export const { neighbours, connect: connectRenderNeighbours } = createSeams<RenderNeighbours>(
  'editor/render',
  {
    loadStickerImage: ({ stickerId }) => Promise.reject(new Error(`贴纸加载失败：${stickerId}`)),
  },
);
