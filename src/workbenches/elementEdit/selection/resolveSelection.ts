import type { Point } from '@/canvas/model/records';
import { createLog } from '@/common/log';
import { type FractionRect, rectIoU } from '@/storage/media/pixels/geometry';
import type { Mask } from '@/storage/media/pixels/masks';
import { findCutouts } from '../../recognition/cutouts/findCutouts';
import type { Cutout } from '../../recognition/cutouts/records';
import { guessCount } from '../../recognition/cutouts/windows';
import type { DetectedObject } from '../../recognition/detection';
import type { ElementEditInput } from '../items';
import { inputBox, rectMask, resolveBrushSelection } from './inputBox';

const log = createLog('elementEdit');

export interface Selection {
  mask: Mask;
  bbox: FractionRect;
  /** Whether the mask follows a recognised element. Otherwise it is the box or the stroke itself. */
  segmented: boolean;
  /** The possible readings of the input, the likeliest first. */
  candidates: Cutout[];
  chosen: number;
}

const sameBox = 0.85;

const pixelsOf = ({ left: x, top: y, width, height }: FractionRect) => ({ x, y, width, height });

/** Adds the other readings of a point to a selection. Finding them takes seconds. */
export async function findOtherReadings(
  point: Point,
  picture: ImageBitmap,
  known: readonly Cutout[],
): Promise<Cutout[]> {
  const guesses: Cutout[] = [];
  // Each reading is a request of its own, so that the user's next click doesn't have to wait for all of them.
  for (let guess = 0; guess < guessCount; guess++)
    guesses.push(...(await findCutouts({ picture, prompt: { point }, guess })));
  const readings = [...known];
  for (const found of guesses.sort((a, b) => b.score - a.score)) {
    const box = pixelsOf(found.bbox);
    if (readings.every(({ bbox }) => rectIoU(pixelsOf(bbox), box) < sameBox)) readings.push(found);
  }
  return readings;
}

async function findCandidates(
  input: Exclude<ElementEditInput, { tool: 'brush' }>,
  picture: ImageBitmap,
  objects: readonly DetectedObject[],
): Promise<Cutout[]> {
  if (input.tool === 'rect') return findCutouts({ picture, prompt: { box: input.rect } });
  const { point, candidate = 0 } = input;
  const known = await findCutouts({ picture, prompt: { point }, objects: objects.map(({ box }) => box) });
  return known[candidate] ? known : findOtherReadings(point, picture, known);
}

/** Finds the element that an input selects. If nothing is recognised, the input's own box is selected. */
export async function resolveSelection(
  input: ElementEditInput,
  picture: ImageBitmap,
  objects: readonly DetectedObject[],
): Promise<Selection> {
  if (input.tool === 'brush')
    return { ...resolveBrushSelection(input.stroke, picture), segmented: false, candidates: [], chosen: 0 };
  try {
    const candidates = await findCandidates(input, picture, objects);
    const chosen = candidates[input.candidate ?? 0] ? (input.candidate ?? 0) : 0;
    const cutout = candidates[chosen];
    if (cutout) return { mask: cutout.mask, bbox: cutout.bbox, segmented: true, candidates, chosen };
  } catch (error) {
    log.warn('元素识别失败，已退回矩形：', error);
  }
  const bbox = inputBox(input);
  return { mask: rectMask(bbox, picture), bbox, segmented: false, candidates: [], chosen: 0 };
}
