import {
  buildImageOverlay,
  encodeImageOverlay,
  IMAGE_OVERLAY_MAX_BYTES,
  isOverlayMosaic,
  type OverlayObject,
  overlayMatchesSource,
  parseImageOverlay,
  scaleOverlayObjects,
} from '@/canvas/model/imageOverlay';
import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import type { BaseSource } from '../records';
import { createMosaic } from './mosaic';
import { type Fabric, isAuxiliary, isBase, type SceneCanvas } from './sceneCanvas';
import { reviveObject } from './snapshots';

const log = createLog('ImageEditor');

/** The drawing as text for the node: null when there is none, undefined when it is too large to be stored. */
export function describeDraft(canvas: SceneCanvas, base: BaseSource): string | null | undefined {
  const all = canvas.getObjects();
  const behind = new Set(all.slice(0, all.findIndex(isBase)));
  const objects = all.filter(object => !isBase(object) && !isAuxiliary(object));
  const overlay = buildImageOverlay({
    objects: objects.map(object => ({
      ...canvas.describe(object),
      ...(behind.has(object) && { isBehindPicture: true }),
    })),
    scale: canvas.sheet.width / base.width,
    srcW: base.width,
    srcH: base.height,
    now: Date.now(),
  });
  const encoded = encodeImageOverlay(overlay);
  if (!encoded) return null;
  const { json, bytes } = encoded;
  if (bytes <= IMAGE_OVERLAY_MAX_BYTES) return json;
  log.warn(`草稿 ${bytes} 字节超过上限 ${IMAGE_OVERLAY_MAX_BYTES}，本次不保留`);
  toast.warning('本次标注过于复杂，未保留编辑记录（点「导入画布」落成新节点可留住效果）');
  return undefined;
}

const numberOr = (value: unknown, fallback: number) => (typeof value === 'number' ? value : fallback);

async function reviveMosaic(fabric: Fabric, canvas: SceneCanvas, record: OverlayObject) {
  const region = {
    x: Math.round(numberOr(record.left, 0)),
    y: Math.round(numberOr(record.top, 0)),
    w: Math.round(numberOr(record.width, 0) * numberOr(record.scaleX, 1)),
    h: Math.round(numberOr(record.height, 0) * numberOr(record.scaleY, 1)),
  };
  // The picture may be shown larger than when the mosaic was made: finer blocks could be read.
  const blockSize = Math.max(numberOr(record.mosaicBlockSize, 10), Math.round(numberOr(record.scaleX, 1)));
  return createMosaic(fabric, canvas, region, blockSize);
}

/** Restores the stored drawing. Answers whether there was one. */
export async function restoreDraft(
  fabric: Fabric,
  canvas: SceneCanvas,
  base: BaseSource,
  draft: string | null | undefined,
): Promise<boolean> {
  const overlay = parseImageOverlay(draft);
  if (!overlay) return false;
  if (!overlayMatchesSource(overlay, base.width, base.height)) {
    log.warn('草稿与当前底图尺寸不符，放弃复原');
    return false;
  }
  let behind = 0;
  try {
    for (const { isBehindPicture, ...record } of scaleOverlayObjects(
      overlay,
      canvas.sheet.width / base.width,
    )) {
      const object = isOverlayMosaic(record)
        ? await reviveMosaic(fabric, canvas, record)
        : await reviveObject(fabric, record);
      if (object && isBehindPicture) canvas.insertAt(behind++, object);
      else if (object) canvas.add(object);
    }
  } catch (error) {
    log.error('复原标注草稿失败:', error);
    toast.warning('上次的编辑记录未能完整恢复');
  }
  return true;
}
