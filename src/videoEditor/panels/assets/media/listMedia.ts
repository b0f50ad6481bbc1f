/*
 * Turns the stored assets, a filter and a sort choice into the list to show. It has no state: one
 * table gives each sort key its value, and one comparison handles numbers and texts.
 */
import { containsQuery } from '@/common/texts';
import type { MediaAsset, MediaType } from '../../../model/media';
import type { MediaSortKey, MediaSortOrder } from '../../assetPanelStore';

export interface MediaFilter {
  search: string;
  type: MediaType | 'all';
}

const sortValues: Record<MediaSortKey, (asset: MediaAsset) => string | number> = {
  name: ({ name }) => name.toLowerCase(),
  type: ({ type }) => type,
  // An asset without a duration counts as 0 seconds, so it comes first when ascending.
  duration: ({ duration = 0 }) => duration,
  size: ({ file }) => file.size,
};

/** Chinese names by their sound, and "镜头2" before "镜头10". */
const collator = new Intl.Collator('zh-CN', { numeric: true });

const compare = (a: string | number, b: string | number) =>
  typeof a === 'number' && typeof b === 'number' ? a - b : collator.compare(String(a), String(b));

/** Assets with equal keys keep their stored order, whichever the direction. */
export function listMedia(
  assets: readonly MediaAsset[],
  { search, type }: MediaFilter,
  sort: { key: MediaSortKey; order: MediaSortOrder },
): MediaAsset[] {
  const sortValue = sortValues[sort.key];
  // Multiplying by the sign reverses the order: sizes 300 and 100 compare as 200 ascending, -200
  // descending.
  const direction = sort.order === 'asc' ? 1 : -1;
  // `filter` makes a new array, so the in-place `sort` leaves the caller's untouched.
  return assets
    .filter(asset => (type === 'all' || asset.type === type) && containsQuery([asset.name], search))
    .sort((a, b) => direction * compare(sortValue(a), sortValue(b)));
}
