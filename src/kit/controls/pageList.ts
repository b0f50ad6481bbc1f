export type PageEntry = number | 'gap';

const neighbours = 2;

/** The pages to offer: both ends and those around the current one. A gap always stands for more than one page. */
export function listPages(current: number, pages: number): PageEntry[] {
  const isListed = (page: number) => page === 1 || page === pages || Math.abs(page - current) <= neighbours;
  const entries: PageEntry[] = [];
  for (let page = 1; page <= pages; page++) {
    if (isListed(page) || (isListed(page - 1) && isListed(page + 1))) entries.push(page);
    else if (entries.at(-1) !== 'gap') entries.push('gap');
  }
  return entries;
}
