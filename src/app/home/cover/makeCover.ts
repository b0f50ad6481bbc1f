import { createLog } from '@/common/log';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';
import { thumbnailManager } from '@/storage/services';

const log = createLog('projects');

/** Sharp on a card at twice the pixels. */
const longestSide = 720;

/**
 * A small copy of a picture, as the address under which it is stored. Only where nothing can be stored it is the
 * picture itself: the project list lies in the page's settings, which have little room.
 */
export async function makeCover(picture: Blob): Promise<string> {
  const dataUrl = await thumbnailManager.generateThumbnail(picture, longestSide);
  return persistLibraryMedia(dataUrl, 'image').catch(error => {
    log.warn('封面存为文件失败，改存入项目清单:', error);
    return dataUrl;
  });
}
