import { type MediaKind, mediaKindOf } from './mediaTypes';

const megabyte = 1024 * 1024;

const limits: Record<MediaKind, { megabytes: number; name: string }> = {
  image: { megabytes: 100, name: '图片' },
  video: { megabytes: 1024, name: '视频' },
  audio: { megabytes: 200, name: '音频' },
  model: { megabytes: 200, name: '模型' },
  other: { megabytes: 200, name: '文件' },
};

/** Why a file is too large to be uploaded or imported; nothing when it isn't. */
export function checkUploadSize({ name, size }: { name: string; size: number }): string | undefined {
  const limit = limits[mediaKindOf(name) ?? 'other'];
  if (size <= limit.megabytes * megabyte) return undefined;
  const current = (size / megabyte).toFixed(1);
  return `${limit.name}「${name}」不能超过 ${limit.megabytes} MB，当前约 ${current} MB，请压缩后重试`;
}
