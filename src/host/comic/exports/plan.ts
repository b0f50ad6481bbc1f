import type { ExportedComic, ExportedPage } from '@/common/bridge/comicApi';
import { numberPages } from '@/common/numberPages';
import { trimmedText } from '@/common/texts';

/** Characters that a file name can't hold on some system. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what it looks for
const unsafe = /[<>:"/\\|?*\x00-\x1f]/g;

export function safeFileName(name: unknown, length: number, fallback: string): string {
  const safe = typeof name === 'string' ? name.replace(unsafe, '_').trim() : '';
  return [...safe].slice(0, length).join('').trim() || fallback;
}

/** Short enough that the page's number still fits behind it. */
export const safeComicTitle = ({ meta }: Pick<ExportedComic, 'meta'>): string =>
  safeFileName(meta?.title, 40, '漫画');

/** The part of an archive's name that says whose it is. */
export const archiveName = (projectName: unknown): string =>
  String(projectName ?? '')
    .replace(/[^\w\u4e00-\u9fff]/g, '_')
    .slice(0, 40) || 'comic';

const asJson = (record: unknown) => JSON.stringify(record, null, 2);

export type ProjectEntry = { zipPath: string; pageNo?: number } & ({ content: string } | { source: string });

/** The whole comic, then each page with its picture. */
export function* planProjectZip(comic: ExportedComic): Generator<ProjectEntry> {
  yield { zipPath: 'project.json', content: asJson(comic) };
  for (const { page, pageNo } of numberPages(comic.pages)) {
    yield { zipPath: `pages/page_${pageNo}.json`, pageNo, content: asJson({ ...page, pageNo }) };
    const source = trimmedText(page.image);
    if (source) yield { zipPath: `images/page_${pageNo}.png`, pageNo, source };
  }
}

export interface PageMedium {
  pageNo: number;
  source: string;
}

const mediaOf = (comic: ExportedComic, field: keyof ExportedPage & ('image' | 'voiceoverAudio')) =>
  numberPages(comic.pages).flatMap(({ page, pageNo }): PageMedium[] => {
    const source = trimmedText(page[field]);
    return source ? [{ pageNo, source }] : [];
  });

export function planPageImages(
  comic: ExportedComic,
  pageNos?: readonly number[],
): (PageMedium & { fileName: string })[] {
  const title = safeComicTitle(comic);
  return mediaOf(comic, 'image')
    .filter(({ pageNo }) => !pageNos || pageNos.includes(pageNo))
    .map(medium => ({ ...medium, fileName: `${title}_第${medium.pageNo}页.png` }));
}

export const collectVoiceoverEntries = (comic: ExportedComic): PageMedium[] =>
  mediaOf(comic, 'voiceoverAudio');
