import { getCatalogModel } from '@/generation/catalogue/modelCatalog';
import { placesWhenSent } from '@/generation/prompt/referenceTokens';
import type { ConsoleState } from '../../records';
import type { ByKind, ConsoleReferenceItem } from '../records';
import { byKind } from '../selection/kinds';
import type { NumberedItem } from './ReferenceThumb';

const frameReferenceTypes: readonly unknown[] = ['singleOrFirstLast', 'firstLast', 'multiRefOrFirstLast'];

/** Whether two reference images would be the video's first and last frame. */
export function takesFramePair(state: Pick<ConsoleState, 'modelId' | 'taskType'>): boolean {
  const { modelId, taskType } = state;
  const referenceType = getCatalogModel(modelId)?.config.referenceImageType;
  return taskType === 'FIRST_LAST_FRAME' && frameReferenceTypes.includes(referenceType);
}

/**
 * Numbers each kind apart, as the model will count them: only a sound's sources are sent as often as they were chosen.
 * `firstFrameIndex` is given while the two images are first and last frame.
 */
export function numberItems(
  items: readonly ConsoleReferenceItem[],
  isSound: boolean,
  limits: ByKind<number> | undefined,
  firstFrameIndex: number | undefined,
): NumberedItem[] {
  const counts = byKind(() => 0);
  const places = isSound ? [] : placesWhenSent(items);
  return items.map((item, at) => {
    const index = counts[item.kind]++;
    const isFrame = item.kind === 'image' && firstFrameIndex !== undefined;
    return {
      item,
      number: (places[at] ?? index) + 1,
      frame: isFrame ? (index === firstFrameIndex ? '首' : '尾') : undefined,
      isOverLimit: limits !== undefined && index >= limits[item.kind],
    };
  });
}

const thumbPx = 44;
const gapPx = 6;

/** How many thumbnails fit beside the other tiles. Once some don't, one place goes to the button that shows them all. */
export function visibleReferenceCount(count: number, width: number | undefined, otherTiles: number): number {
  if (width === undefined) return Math.min(count, 4);
  const step = thumbPx + gapPx;
  const room = width - otherTiles * step;
  if (Math.floor((room + gapPx) / step) >= count) return count;
  return Math.max(0, Math.min(Math.floor((room - thumbPx) / step), count - 1));
}
