/*
 * Defines how the result for one page enters the comic. Log entries are added in any case, while
 * the picture has to pass a check first.
 */
import { mapList } from '@/canvas/model/lists';
import { addComicLogs } from '../../project/comicProject';
import { comicWork } from '../../project/patch';
import type { ComicLogEntry, ComicPageHistoryEntry } from '../../records';

export interface CleanedOutcome {
  page?: { id: string; image: string; replaced: ComicPageHistoryEntry };
  logs: ComicLogEntry[];
}

/** Puts cleaned pictures on their pages. A page that shows another picture by then keeps that one. */
export const watermarkWork = comicWork<CleanedOutcome>({
  name: 'comic.watermark',
  merge: ({ pages, logs }, { page: cleaned, logs: news }) => ({
    logs: addComicLogs(logs, news),
    pages: mapList(pages, page => {
      // Without a cleaned page the id matches nothing, so all pages stay as they are.
      if (page.id !== cleaned?.id || page.image !== cleaned.replaced.image) return page;
      const { image, replaced } = cleaned;
      const history = [replaced, ...page.history];
      // `madeFrom` must name the new picture too, or the page would no longer count as made from
      // its present words. Where it is missing it stays so.
      return { ...page, image, madeFrom: page.madeFrom && { ...page.madeFrom, image }, history };
    }),
  }),
});
