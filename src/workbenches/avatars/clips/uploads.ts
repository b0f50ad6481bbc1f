import { errorCode, errorMessage } from '@/common/errors';
import { extensionForMimeType } from '@/common/mediaTypes';
import { runMediaJob } from '@/models/media/runMediaJob';
import { cosUploadService } from '@/models/media/uploadService';
import { platformHost } from '@/platform/platformHost';
import { readAddressBlob } from '@/storage/media/assetBytes';

type AvatarMedium = 'image' | 'video';

const refusals: readonly [RegExp, string][] = [
  [/PLATFORM_UNSUPPORTED/, '仅桌面端支持上传本地文件；已有公网地址可直接粘贴至左侧输入框。'],
  [/非法的 category/, '上传被拒绝：素材类目不被接受。此为配置问题，请联系技术支持。'],
];

export const canUploadAvatarMedia = (): boolean =>
  platformHost.http.uploadToCos !== undefined && cosUploadService.hasApiKey();

/** Answers a public address. Fails with a text for the user. */
export async function uploadAvatarLocalFile(file: Blob, fileType: AvatarMedium): Promise<string> {
  try {
    const medium = fileType === 'image' ? await runMediaJob('picture', file) : file;
    return (await cosUploadService.uploadFile(medium, { fileType, category: 'real-person' })).url;
  } catch (cause) {
    const message = errorMessage(cause);
    const known = refusals.find(([pattern]) => pattern.test(`${errorCode(cause)} ${message}`))?.[1];
    const own = message.replace(/^\s*(cosUploadService:|\[COS\])/, '').trim();
    throw new Error(known ?? (own || '上传失败'), { cause });
  }
}

const usualType = { image: 'image/png', video: 'video/mp4' };

/** A medium from any address, as a file that can be uploaded. */
export async function readAvatarMedium(address: string, fileType: AvatarMedium): Promise<File> {
  const blob = await readAddressBlob(address, usualType[fileType]);
  const type = blob.type.startsWith(`${fileType}/`) ? blob.type : usualType[fileType];
  const name = `avatar-${fileType}.${extensionForMimeType(type) ?? (fileType === 'image' ? 'png' : 'mp4')}`;
  return new File([blob], name, { type });
}

/** Puts a copy into the product's own storage: the addresses of an upstream expire. */
export const rehostAvatarMedia = async (address: string, fileType: AvatarMedium): Promise<string> =>
  uploadAvatarLocalFile(await readAvatarMedium(address, fileType), fileType);
