import { isAssetReference } from '@/common/assetUrl';
import { storedSize } from '@/models/media/hosting';
import { loadMediaBlob } from '@/models/media/loadMedia';
import type { ComicAsset, ComicPage, ComicProject } from '../../records';
import { namedFirst, pageTextOf } from '../prompt/pageFacts';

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
  const sheets = shown.flatMap(
    name => drawn.find(asset => asset.type === 'character' && asset.name.trim() === name) ?? [],
  );
  const others = namedFirst(
    drawn.filter(({ type }) => type !== 'character'),
    pageText,
  );
  const images = [...sheets, ...others].map(({ image = '' }) => image.trim());
  return [...new Set(images)].slice(0, mostReferences);
}

/** 0 for a picture that can't be read. */
const sizeOf = async (url: string): Promise<number> =>
  isAssetReference(url) ? storedSize(url) : ((await loadMediaBlob(url))?.size ?? 0);

/** Those that can be read and aren't too large. They go to the gateway by their address, never through the page. */
export async function usableReferences(urls: readonly string[]): Promise<string[]> {
  const sizes = await Promise.all(urls.map(url => sizeOf(url).catch(() => 0)));
  return urls.filter((_, index) => {
    const size = sizes[index] ?? 0;
    return size > 0 && size <= mostBytes;
  });
}
