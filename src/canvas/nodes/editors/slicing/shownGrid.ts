import { shownImageOf } from '@/canvas/model/nodeContent';
import type { CanvasNodeData } from '@/canvas/model/records';
import { readSliceGrid } from '@/canvas/view/modes/sliceGridStore';
import { isRecord } from '@/common/isRecord';
import { isUsableText } from '@/common/texts';
import { isSamePicture } from '@/generation/results/samePicture';

/** The picture of a node that slicing cuts. */
export function pictureToSlice(data: CanvasNodeData): string | undefined {
  if (data.images?.length) return shownImageOf(data);
  const midjourney = isRecord(data.midjourney) ? data.midjourney : {};
  const own = [data.assetUrl, data.image, midjourney.originalUrl, midjourney.imageUrl, data.url].filter(
    isUsableText,
  );
  return own.find(url => url.startsWith('data:')) ?? own[0];
}

/** Whether a node shows slices. Those of another picture wait until it shows that again. */
export function showsGrid({ id, data }: { id: string; data: CanvasNodeData }): boolean {
  const { items, source } = readSliceGrid(id);
  return items.length > 0 && !data.foldStack && isSamePicture(source?.src, pictureToSlice(data));
}
