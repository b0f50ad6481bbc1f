import { createLog } from '@/common/log';
import type { FractionRect } from '@/storage/media/pixels/geometry';
import type { Mask } from '@/storage/media/pixels/masks';
import { findCutouts } from '../../recognition/cutouts/findCutouts';
import type { Cutout } from '../../recognition/cutouts/records';
import type { DetectedObject } from '../../recognition/detection';
import type { ElementEditInput } from '../items';
import { inputBox, rectMask, resolveBrushSelection } from './inputBox';

const log = createLog('elementEdit');

export interface Selection {
  mask: Mask;
  bbox: FractionRect;
  /** The mask follows a thing in the picture. Otherwise it is the box or the stroke itself. */
  segmented: boolean;
  /** What the input may mean, the likeliest first. */
  candidates: Cutout[];
  chosen: number;
}

/** What an input selects in a picture. Where nothing is recognised it is the input's own box. */
export async function resolveSelection(
  input: ElementEditInput,
  picture: ImageBitmap,
  objects: readonly DetectedObject[],
): Promise<Selection> {
  if (input.tool === 'brush')
    return { ...resolveBrushSelection(input.stroke, picture), segmented: false, candidates: [], chosen: 0 };
  try {
    const prompt = input.tool === 'point' ? { point: input.point } : { box: input.rect };
    const candidates = await findCutouts({ picture, prompt, objects: objects.map(({ box }) => box) });
    const chosen = candidates[input.candidate ?? 0] ? (input.candidate ?? 0) : 0;
    const cutout = candidates[chosen];
    if (cutout) return { mask: cutout.mask, bbox: cutout.bbox, segmented: true, candidates, chosen };
  } catch (error) {
    log.warn('元素识别失败，已退回矩形：', error);
  }
  const bbox = inputBox(input);
  return { mask: rectMask(bbox, picture), bbox, segmented: false, candidates: [], chosen: 0 };
}
