import type { FabricImage } from 'fabric';
import { loadOnce } from '@/common/async';
import { createLog } from '@/common/log';
import { fitOutputSize, type ImagePlanInfo, type PixelRect } from '@/storage/media/output/imagePlan';
import { renderImagePlan } from '@/storage/media/output/renderImagePlan';
import { maxShotEdge } from './geometry';

const log = createLog('RetouchCanvas');

/** The source of a shown picture, at full size. */
interface PictureSource {
  address: string | Blob;
  box: PixelRect;
  isCropped: boolean;
  /** The part of the source, scaled for the canvas. */
  shown: Blob;
}

const boxOf = ({ width, height }: ImagePlanInfo): PixelRect => ({ x: 0, y: 0, w: width, h: height });

function cutOut({ x, y, w, h }: PixelRect, type: string, maxEdge?: number) {
  const { width, height, scale } = fitOutputSize(w, h, maxEdge);
  const matrix = { a: scale, d: scale, e: -x * scale, f: -y * scale };
  return { width, height, matrix, type, ...(type === 'image/jpeg' && { quality: 0.92 }) };
}

/**
 * The decoded pictures of one panel, at a size that the canvas draws fluently. They stay until all are released, so
 * that an undone step shows at once.
 */
export function createPicturePool() {
  const sources = new Map<string, PictureSource>();
  const elements = new Map<string, HTMLImageElement>();
  const whole = new Map<string | Blob, Promise<HTMLImageElement>>();
  let isReleased = false;

  async function read(address: string | Blob, box?: PixelRect): Promise<HTMLImageElement> {
    let part: PixelRect = { x: 0, y: 0, w: 1, h: 1 };
    let isReadable = false;
    const shrunk = renderImagePlan(address, {
      plan(info) {
        isReadable = true;
        part = box ?? boxOf(info);
        if (!box && Math.max(info.width, info.height) <= maxShotEdge) return undefined;
        return cutOut(part, info.type === 'image/jpeg' ? info.type : 'image/png', maxShotEdge);
      },
    });
    const shown = await shrunk.catch(error => {
      if (box || !isReadable) throw error;
      log.warn('大图代理生成失败，改用原图:', error);
      return renderImagePlan(address, { plan: () => undefined });
    });
    if (isReleased) throw new Error('画布已关闭');
    const element = new Image();
    element.src = URL.createObjectURL(shown);
    sources.set(element.src, { address, box: part, isCropped: box !== undefined, shown });
    elements.set(element.src, element);
    await element.decode();
    return element;
  }

  const sourceOf = (image: FabricImage) => sources.get(image.getSrc());

  return {
    /** Loads a picture; with a box, only that part of it. */
    load(address: string | Blob, box?: PixelRect): Promise<HTMLImageElement> {
      return box ? read(address, box) : loadOnce(whole, address, () => read(address));
    },
    element: (src: string) => elements.get(src),
    sourceOf,
    /** The size of one pixel of the source in units of the canvas. */
    scaleOf(image: FabricImage): number {
      const box = sourceOf(image)?.box;
      return image.scaleX * (box && image.width > 0 && box.w > 0 ? image.width / box.w : 1);
    },
    /**
     * The file and its part from which to draw a picture at this width. A large photo is decoded in full only if the
     * width needs that.
     */
    pixelsOf(image: FabricImage, width: number): { file: string | Blob; part: PixelRect } | undefined {
      const source = sourceOf(image);
      if (!source) return undefined;
      const { naturalWidth: w, naturalHeight: h } = image.getElement() as HTMLImageElement;
      return width <= w + 1
        ? { file: source.shown, part: { x: 0, y: 0, w, h } }
        : { file: source.address, part: source.box };
    },
    /** Answers a picture as PNG, at its full size. */
    async exportPng(image: FabricImage): Promise<Blob> {
      const source = sourceOf(image);
      if (!source) throw new Error('图片已不存在');
      return renderImagePlan(source.address, { plan: () => cutOut(source.box, 'image/png') });
    },
    release(): void {
      isReleased = true;
      for (const src of elements.keys()) URL.revokeObjectURL(src);
      elements.clear();
    },
  };
}

export type PicturePool = ReturnType<typeof createPicturePool>;
