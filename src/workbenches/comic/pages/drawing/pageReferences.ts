import { blobToDataUrl } from '@/common/blobToDataUrl';
import { shrinkImagesForWeb } from '@/models/image/shrinkImages';
import { storedSize } from '@/models/media/hosting';
import { mediaUrlToBlob } from '@/models/media/loadMedia';
import type { ComicAsset, ComicPage, ComicProject } from '../../records';
import { namedFirst, pageTextOf } from '../prompt/pageFacts';
import { takesReferences } from './imageModel';

const mostReferences = 5;
const mostBytes = 5 * 1024 * 1024;
/** With more characters than these, only those on the page are shown to the model. */
const smallCast = 8;

const isDrawn = ({ name, image }: ComicAsset) => Boolean(name.trim() && image?.trim());

/** The pictures that the model is shown with a page: characters first, then places and things, those on the page first. */
export function choosePageReferences(
  page: Pick<ComicPage, 'storyboard' | 'prompt'>,
  { characters, assets }: Pick<ComicProject, 'characters' | 'assets'>,
): string[] {
  const pageText = pageTextOf(page);
  const names = characters.map(({ name }) => name.trim()).filter(Boolean);
  const shown = names.filter(name => names.length <= smallCast || pageText.includes(name));
  const drawn = assets.filter(isDrawn);
  const sheets = namedFirst(
    shown.flatMap(
      name => drawn.find(asset => asset.type === 'character' && asset.name.trim() === name) ?? [],
    ),
    pageText,
  );
  const others = namedFirst(
    drawn.filter(({ type }) => type !== 'character'),
    pageText,
  );
  const images = [...sheets, ...others].map(({ image = '' }) => image.trim());
  return [...new Set(images)].slice(0, mostReferences);
}

/** Those that go with the page's order. */
export const pageReferencesOf = (page: ComicPage, comic: ComicProject): string[] =>
  takesReferences(comic) ? choosePageReferences(page, comic) : [];

async function usableReference(url: string): Promise<string> {
  const size = await storedSize(url);
  if (size > 0 && size <= mostBytes) return url;
  const picture = await mediaUrlToBlob(url);
  if (picture.size <= mostBytes) return url;
  const [copy = picture] = await shrinkImagesForWeb([picture], mostBytes);
  return blobToDataUrl(copy);
}

/**
 * The references as the gateway takes them: by their address, and one that is too large as a smaller copy. Without one that
 * the user counts on the page would be paid for in vain.
 */
export const usableReferences = (urls: readonly string[]): Promise<string[]> =>
  Promise.all(urls.map(usableReference)).catch(cause => {
    throw new Error('有设定图读取失败，没有下单。请在「角色设定」更换或删除它后再生图', { cause });
  });
