import { blobToDataUrl } from '@/common/blobToDataUrl';
import { shrinkImages } from '@/models/image/shrinkImages';
import { storedSize } from '@/models/media/hosting';
import { mediaUrlToBlob } from '@/models/media/loadMedia';
import type { ComicPage, ComicProject } from '../../records';
import { choosePageReferences } from '../prompt/pageCast';
import { takesReferences } from './imageModel';

const mostBytes = 5 * 1024 * 1024;

/** The references that go with the page's order: none where the model takes no pictures. */
export const pageReferencesOf = (page: ComicPage, comic: ComicProject): string[] =>
  takesReferences(comic) ? choosePageReferences(page, comic) : [];

async function usableReference(url: string): Promise<string> {
  const size = await storedSize(url);
  if (size > 0 && size <= mostBytes) return url;
  const picture = await mediaUrlToBlob(url);
  if (picture.size <= mostBytes) return url;
  const [copy = picture] = await shrinkImages([picture], mostBytes);
  return blobToDataUrl(copy);
}

/**
 * The references as the gateway takes them: by address, large ones as a smaller copy. Fails when one can't be read,
 * since a page drawn without it would be paid for in vain.
 */
export const usableReferences = (urls: readonly string[]): Promise<string[]> =>
  Promise.all(urls.map(usableReference)).catch(cause => {
    throw new Error('有设定图读取失败，生成没有开始，也没有扣费。请在「角色设定」中更换或删除它，再生图', {
      cause,
    });
  });
