import { toAssetUrl } from '@/common/assetUrl';
import { platformHost } from '@/platform/platformHost';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';
import { fileStorageService } from '@/storage/fileStorage';
import { generateThumbnail } from '@/storage/media/offThreadThumbnail';
import type { CoverChoice } from './records';

const coverSide = 480;

async function saveToolboxCover(file: File): Promise<string> {
  if (!file.type.startsWith('image/')) throw new Error('封面只支持图片文件');
  const thumbnail = await generateThumbnail(file, coverSide);
  if (!platformHost.capabilities.localFiles) return persistLibraryMedia(thumbnail, 'image');
  const saved = await fileStorageService.saveImage('dock-covers', `cover_${Date.now()}.jpg`, thumbnail);
  if (!saved.success || !saved.path) throw new Error('封面保存失败：本地存储不可用');
  return toAssetUrl(saved.path);
}

/** The address that the toolbox keeps, which needs no network; nothing for no cover. */
export async function storeToolboxCover(cover: CoverChoice, kept?: string): Promise<string | undefined> {
  if (cover.kind === 'file') return saveToolboxCover(cover.file);
  if (cover.kind === 'url') return persistLibraryMedia(cover.url, 'image');
  return cover.kind === 'keep' ? kept : undefined;
}
