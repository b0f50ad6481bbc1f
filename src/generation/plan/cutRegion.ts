import { openDocument } from '@/canvas/model/openDocument';
import { isEqual } from '@/canvas/model/plainValues';
import type { CanvasNodeData, FocusCrop, Size } from '@/canvas/model/records';
import { blobToDataUrl } from '@/common/blobToDataUrl';
import { createLog } from '@/common/log';
import { patchNode } from '@/projects/nodePatches';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';
import type { ImagePlanInfo, PixelRect } from '@/storage/media/output/imagePlan';
import { renderImagePlan } from '@/storage/media/output/renderImagePlan';
import type { RunNodeData } from '../records';
import { cropsOf } from './nodeSources';
import { newPictureOf } from './regions';

const log = createLog('canvas');

/** Cuts a region out of a picture. `rectOf` answers its pixels. */
export async function cutRegion(sourceImageUrl: string, rectOf: (picture: Size) => PixelRect) {
  let box: PixelRect | undefined;
  function plan(picture: ImagePlanInfo) {
    const rect = rectOf(picture);
    const { width, height } = picture;
    box = { x: rect.x / width, y: rect.y / height, w: rect.w / width, h: rect.h / height };
    const pieces = [{ source: 0, rect, dest: { ...rect, x: 0, y: 0 } }];
    return { width: rect.w, height: rect.h, pieces, type: 'image/jpeg', quality: 0.9, background: 'white' };
  }
  const cropped = await blobToDataUrl(await renderImagePlan(sourceImageUrl, { plan }));
  // Stored as a file, the crop keeps its address, so that a repeated run is known to be the same.
  const imageUrl = await persistLibraryMedia(cropped, 'image').catch(() => cropped);
  return { imageUrl, sourceImageUrl, box };
}

/** What was cut anew, or couldn't be, by region and picture. */
const cuts = new Map<string, Promise<FocusCrop>>();

function cutAnew(crop: FocusCrop): FocusCrop | Promise<FocusCrop> {
  const picture = newPictureOf(crop, openDocument.nodes);
  const { id, box } = crop;
  if (!picture || !box) return crop;
  const key = `${id} ${picture}`;
  const rectOf = ({ width, height }: Size) => ({
    x: Math.floor(box.x * width),
    y: Math.floor(box.y * height),
    w: Math.max(1, Math.round(box.w * width)),
    h: Math.max(1, Math.round(box.h * height)),
  });
  const cut =
    cuts.get(key) ??
    cutRegion(picture, rectOf).then(
      made => ({ ...crop, ...made }),
      error => {
        log.error('聚焦区域裁剪失败:', error);
        return crop;
      },
    );
  cuts.set(key, cut);
  return cut;
}

/** Cuts a node's regions anew whose pictures have changed. Answers the field that holds them, unless it stays. */
export async function renewRegions(nodeId: string): Promise<Pick<CanvasNodeData, 'cardCrops'>> {
  const read = () => cropsOf((openDocument.node(nodeId)?.data ?? {}) as Partial<RunNodeData>);
  const before = read();
  const cardCrops = await Promise.all(before.map(cutAnew));
  if (isEqual(cardCrops, before)) return {};
  if (isEqual(read(), before)) patchNode(nodeId, { data: { cardCrops }, recordHistory: false });
  return { cardCrops };
}
