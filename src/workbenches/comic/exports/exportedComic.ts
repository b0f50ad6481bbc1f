import { numberPages } from '@/common/numberPages';
import { pagesInReadingOrder } from '../project/chapters';
import type { ComicPage, ComicProject } from '../records';

const withNumber = (page: ComicPage, pageNo: number): ComicPage =>
  page.pageNo === pageNo ? page : { ...page, pageNo };

/** The pages as files and texts number them: a novel's pages are counted through all of its chapters. */
export function exportedPages(comic: Pick<ComicProject, 'meta' | 'pages'>): ComicPage[] {
  const pages = pagesInReadingOrder(comic);
  return comic.meta.workMode === 'long'
    ? pages.map((page, index) => withNumber(page, index + 1))
    : numberPages(pages).map(({ page, pageNo }) => withNumber(page, pageNo));
}

export const exportedComic = (comic: ComicProject): ComicProject => ({
  ...comic,
  pages: exportedPages(comic),
});

/** The name of a page's picture outside the studio. A long title leaves room for the number. */
export const pageFileName = ({ meta }: Pick<ComicProject, 'meta'>, pageNo: number): string =>
  `${[...(meta.title.trim() || '漫画')].slice(0, 40).join('')}_第${pageNo}页`;
