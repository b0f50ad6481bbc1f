import { EmptyState } from '@/kit/status/EmptyState';
import { useScopedComic } from '../editor/comicState';

/** The pages of the chapter that is edited, as far as they are planned and drawn. */
export function PageGrid() {
  const pages = useScopedComic(comic => comic.pages);
  if (pages.length === 0) return <EmptyState title="还没有分镜" hint="先在「创作设置」生成方案" />;
  return null;
}
