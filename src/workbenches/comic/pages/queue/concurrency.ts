import { getCurrentConfigs } from '@/platform/features/currentConfigs';
import { readCachedComicConfig } from '../../story/config';

const usual = 3;
const isCount = (value: unknown): value is number => Number.isInteger(value) && Number(value) >= 1;

/** How many pictures of a comic are drawn at once. */
export function comicImageConcurrency(
  configured: unknown = getCurrentConfigs()['comic.imageConcurrency'],
  served: unknown = readCachedComicConfig()?.image_concurrency,
): number {
  if (isCount(configured)) return configured;
  return isCount(served) ? served : usual;
}
