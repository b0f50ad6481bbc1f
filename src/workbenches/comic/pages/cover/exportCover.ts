import { errorMessage } from '@/common/errors';
import { extensionForMimeType } from '@/common/mediaTypes';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { saveFileAs } from '@/storage/media/download/saveFileAs';
import { comicToast } from '../../editor/projectEdits';
import type { ComicProject } from '../../records';

/** Saves the cover where the user wants it. */
export async function exportComicCover({ meta, cover }: Pick<ComicProject, 'meta' | 'cover'>): Promise<void> {
  if (!cover?.image) return comicToast('暂无封面可导出，请先生成封面');
  try {
    const picture = await readAddressBlob(toDisplayMediaUrl(cover.image), 'image/png');
    const name = `${(meta.title || '漫画').slice(0, 40)}_封面.${extensionForMimeType(picture.type) || 'png'}`;
    const outcome = await saveFileAs(name, picture, { title: '导出封面' });
    comicToast(outcome === 'saved' ? '封面已保存' : '已取消');
  } catch (error) {
    comicToast(`封面导出失败：${errorMessage(error, '未知错误')}`);
  }
}
